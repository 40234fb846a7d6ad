import { PassThrough } from 'node:stream';
import { createJsonRpcPeer, MAX_FRAME_BYTES } from '../src/main/office/hub/json-rpc-peer.ts';
import { type Figure, ratioOfTimes } from './figure.ts';

const PIECE_BYTES = 65_536;

/** The longest message that a document driver may send, in pieces as a socket brings them, as a ratio to one that comes whole. */
export function benchLongFrame(): Figure[] {
  const [start, end] = ['{"jsonrpc":"2.0","method":"read","params":"', '"}\n'];
  const frame = Buffer.from(start + 'x'.repeat(MAX_FRAME_BYTES - start.length - end.length) + end);
  const pieces = Array.from({ length: frame.length / PIECE_BYTES }, (_, index) =>
    frame.subarray(index * PIECE_BYTES, (index + 1) * PIECE_BYTES),
  );
  const receiving = (chunks: readonly Buffer[]) => () => {
    const socket = new PassThrough();
    let heard = 0;
    createJsonRpcPeer(socket as never).onNotification(() => {
      heard += 1;
    });
    for (const chunk of chunks) socket.emit('data', chunk);
    if (heard !== 1) throw new Error(`${heard} messages`);
  };
  return [{ name: '16 MiB frame in 64 KiB pieces / whole', ...ratioOfTimes(receiving(pieces), receiving([frame])) }];
}
