/*
 * Sends code to a local port as one JSON text ended by a zero byte and collects the answer up to
 * its own zero byte. Four socket events and a timer race to settle one promise, and the first of
 * them wins. Whatever goes wrong comes out as a `BlenderSocketError` whose `failure` callers can
 * branch on.
 */
import { connect } from 'node:net';
import { z } from 'zod';

const BLENDER_HOST = '127.0.0.1';
/** Ends each request and each reply. */
const END = 0;

export interface BlenderRequest {
  readonly code: string;
  /** Blender answers with an error when the result can't be told in JSON. */
  readonly strictJson: boolean;
  readonly timeoutMs: number;
  readonly maxReplyBytes: number;
}

/**
 * A text that is missing or isn't a string becomes '', so it doesn't cost the whole reply.
 */
const textSchema = z.string().catch('');
const replySchema = z.object({
  status: z.enum(['ok', 'error']),
  result: z.unknown().optional(),
  message: textSchema,
  stdout: textSchema,
  stderr: textSchema,
});
export type BlenderReply = Readonly<z.infer<typeof replySchema>>;

export type SendToBlender = (request: BlenderRequest) => Promise<BlenderReply>;

type BlenderSocketFailure = 'timeout' | 'too_large' | 'not_protocol' | 'refused' | 'closed';

export class BlenderSocketError extends Error {
  readonly failure: BlenderSocketFailure;
  constructor(failure: BlenderSocketFailure) {
    super(`Blender socket failed: ${failure}`);
    this.failure = failure;
  }
}

/** Sends each request over a connection of its own. */
export function blenderSocket(port: number): SendToBlender {
  return ({ code, strictJson, timeoutMs, maxReplyBytes }) =>
    new Promise((resolve, reject) => {
      const received: Buffer[] = [];
      let receivedBytes = 0;
      const socket = connect(port, BLENDER_HOST);
      const timer = setTimeout(() => fail('timeout'), timeoutMs);
      const end = () => {
        clearTimeout(timer);
        socket.destroy();
      };
      // May run more than once for a request: `destroy` leads to a 'close' event, which calls it
      // again. The promise ignores whatever comes after its first outcome.
      const fail = (failure: BlenderSocketFailure) => {
        end();
        reject(new BlenderSocketError(failure));
      };
      socket.on('connect', () => {
        socket.write(`${JSON.stringify({ type: 'execute', code, strict_json: strictJson })}\0`);
      });
      socket.on('data', (chunk) => {
        receivedBytes += chunk.length;
        // Counted before the end is looked for, so the zero byte and anything behind it in the
        // same chunk count too.
        if (receivedBytes > maxReplyBytes) return fail('too_large');
        const at = chunk.indexOf(END);
        received.push(at === -1 ? chunk : chunk.subarray(0, at));
        if (at === -1) return;
        const reply = parseReply(Buffer.concat(received));
        if (!reply) return fail('not_protocol');
        end();
        resolve(reply);
      });
      socket.on('error', ({ code: cause }: NodeJS.ErrnoException) =>
        fail(cause === 'ECONNREFUSED' ? 'refused' : 'closed'),
      );
      socket.on('close', () => fail('closed'));
    });
}

function parseReply(bytes: Uint8Array): BlenderReply | null {
  try {
    // `fatal` makes malformed UTF-8 throw instead of turning into replacement characters, so it
    // ends as null just like broken JSON.
    const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes);
    return replySchema.safeParse(JSON.parse(text)).data ?? null;
  } catch {
    return null;
  }
}
