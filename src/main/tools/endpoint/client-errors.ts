/*
 * Answers input that Node's HTTP parser rejects by writing a status line straight to the socket,
 * as such input has no response object. A count of open answers per socket decides whether that
 * text may be written or the connection has to be destroyed.
 */
import type { Server } from 'node:http';
import type { Socket } from 'node:net';
import type { Logger } from '../../log/logger.ts';

const CLIENT_ERROR_STATUS: Readonly<Record<string, string>> = {
  HPE_HEADER_OVERFLOW: '431 Request Header Fields Too Large',
  ERR_HTTP_REQUEST_TIMEOUT: '408 Request Timeout',
};
const ANY_OTHER_STATUS = '400 Bad Request';
const RESET_BY_PEER = 'ECONNRESET';

/** Tells a client whose request breaks the rules of HTTP, but never in the middle of an answer to it. */
export function answerClientErrors(server: Server, log: Logger | undefined): void {
  const answersInProgress = new WeakMap<object, number>();
  const countAnswer = (connection: object, change: number) =>
    answersInProgress.set(connection, (answersInProgress.get(connection) ?? 0) + change);

  server.on('request', ({ socket }, response) => {
    countAnswer(socket, 1);
    // `close` comes both after a finished answer and after one cut off, so the count goes back
    // down either way.
    response.once('close', () => countAnswer(socket, -1));
  });
  server.on('clientError', (error: NodeJS.ErrnoException, socket: Socket) => {
    const code = error.code ?? error.name;
    const midAnswer = (answersInProgress.get(socket) ?? 0) > 0;
    log?.[code === RESET_BY_PEER ? 'info' : 'warn']('Loopback client error', { code, midAnswer });
    // Text written in the middle of an answer would read as part of it.
    if (midAnswer || code === RESET_BY_PEER || !socket.writable) socket.destroy();
    else socket.end(`HTTP/1.1 ${CLIENT_ERROR_STATUS[code] ?? ANY_OTHER_STATUS}\r\nConnection: close\r\n\r\n`);
  });
}
