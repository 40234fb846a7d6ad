/*
 * Answers the WebSocket handshake, then reads and writes frames on the bare socket. Incoming bytes
 * gather in `waiting` until a whole frame is there; texts go to `onText`, a close frame is
 * returned and ends the connection, and other kinds are dropped.
 */
import { createHash } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';

/** Belongs to the protocol. */
const ACCEPT_SUFFIX = '258EAFA5-E914-47DA-95CA-C5AB0DC85B11';
const TEXT = 0x81;
const CLOSE = 0x88;
/** Messages of more bytes have their length in two more, and never come in parts. */
const SHORT = 125;

/** The server's end of a WebSocket for texts of up to 64 KB. Gives what sends one. */
export function acceptWebSocket(
  { headers }: IncomingMessage,
  socket: Duplex,
  onText: (text: string) => void,
): (text: string) => void {
  const accept = createHash('sha1').update(`${headers['sec-websocket-key']}${ACCEPT_SUFFIX}`).digest('base64');
  socket.write(
    `HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: ${accept}\r\n\r\n`,
  );
  const write = (kind: number, content: Buffer) => {
    const { length } = content;
    // 126 announces a length in two bytes, high one first: 300 becomes 126, 1, 44.
    const size = length > SHORT ? [126, length >> 8, length & 0xff] : [length];
    socket.write(Buffer.concat([Buffer.from([kind, ...size]), content]));
  };
  let waiting = Buffer.alloc(0);
  socket.on('error', () => socket.destroy()).on('end', () => socket.end());
  socket.on('data', (bytes: Buffer) => {
    waiting = Buffer.concat([waiting, bytes]);
    // One chunk may hold several frames or only part of one, so this goes on until the rest is
    // incomplete and waits for more.
    for (;;) {
      const long = waiting.length > 3 && (waiting[1]! & 0x7f) > SHORT;
      const maskAt = long ? 4 : 2;
      if (waiting.length < maskAt + 4) return;
      const start = maskAt + 4;
      const end = start + (long ? waiting.readUInt16BE(2) : waiting[1]! & 0x7f);
      if (waiting.length < end) return;
      const mask = waiting.subarray(maskAt, start);
      // A browser masks what it sends: each byte is XORed with the four mask bytes in turn. Frames
      // from the server go unmasked.
      const content = Buffer.from(waiting.subarray(start, end).map((byte, index) => byte ^ mask[index % 4]!));
      const kind = waiting[0];
      waiting = waiting.subarray(end);
      if (kind === TEXT) onText(content.toString());
      if (kind !== CLOSE) continue;
      write(CLOSE, content);
      socket.end();
      return;
    }
  });
  return (text) => write(TEXT, Buffer.from(text));
}
