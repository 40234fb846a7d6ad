/*
 * Leads a connected socket through the SOCKS5 handshake: agreeing on a method, giving the password
 * if the proxy wants it, then asking for the target. Each step waits for its answer before the
 * next is written. The same socket comes back with the proxy's answers read to their last byte, so
 * what follows is the target's. Every failure becomes the same fault, and the socket is left for
 * the caller to close.
 */
import type { Socket } from 'node:net';
import { ConnectionFault } from './connection-fault.ts';

const VERSION = 5;
const BY_PASSWORD = 2;
const WITHOUT_PASSWORD = 0;
const CONNECT = 1;
const ADDRESS_BYTES: Readonly<Record<number, number>> = { 1: 4, 4: 16 };
const NAME = 3;

/**
 * The length counts bytes, not characters: 'é' becomes 2, 195, 169.
 */
const counted = (text: string) => {
  const bytes = Buffer.from(text);
  return [bytes.length, ...bytes];
};

/** Has a SOCKS5 proxy, to which the socket leads, connect it to the target. */
export async function connectBySocks(
  socket: Socket,
  { username, password }: URL,
  target: { readonly host: string; readonly port: number },
): Promise<Socket> {
  const refusal = new ConnectionFault('ERR_SOCKS_CONNECTION_FAILED');
  const read = createReader(socket);
  const ask = async (bytes: readonly number[], answerBytes: number) => {
    socket.write(Uint8Array.from(bytes));
    return read(answerBytes);
  };
  try {
    const methods = username ? [WITHOUT_PASSWORD, BY_PASSWORD] : [WITHOUT_PASSWORD];
    const [, method] = await ask([VERSION, methods.length, ...methods], 2);
    if (method === BY_PASSWORD) {
      const person = [...counted(decodeURIComponent(username)), ...counted(decodeURIComponent(password))];
      // This exchange has a version of its own, 1, and a zero in the answer's second byte means
      // accepted.
      const [, refused] = await ask([1, ...person], 2);
      if (refused) throw refusal;
    } else if (method !== WITHOUT_PASSWORD) throw refusal;
    // The port goes high byte first: 443 becomes 1, 187.
    const place = [NAME, ...counted(target.host), target.port >> 8, target.port & 0xff];
    const [, failed, , kind = 0] = await ask([VERSION, CONNECT, 0, ...place], 4);
    if (failed) throw refusal;
    const [nameBytes] = kind === NAME ? await read(1) : [];
    // The bound address and its two port bytes are of no use but must leave the stream: 4 + 2 = 6
    // bytes for IPv4.
    await read((nameBytes ?? ADDRESS_BYTES[kind] ?? 0) + 2);
    return socket;
  } catch {
    throw refusal;
  }
}

/** Takes so many bytes and leaves the others where they are. */
function createReader(socket: Socket): (bytes: number) => Promise<Buffer> {
  return (bytes) =>
    new Promise((settle, fail) => {
      const look = () => {
        const piece: Buffer | null = socket.read(bytes);
        if (!piece) return;
        socket.off('readable', look);
        socket.off('close', fail);
        socket.off('error', fail);
        settle(piece);
      };
      socket.on('readable', look);
      socket.once('close', fail);
      socket.once('error', fail);
      // The bytes may have arrived already, so it looks once without waiting for an event.
      look();
    });
}
