import { CONTENT_TYPE_JSON, REQUEST_TIMEOUT_MS } from '../../../contract/box-requests.ts';
import type { CheckpointEnvelope } from '../../../contract/checkpoint.ts';
import { CLIENT_VERSION_HEADER } from '../../../contract/client-config.ts';
import { askBox, type BoxAccess } from '../box-fetch.ts';
import { jsonBlob } from './json-blob.ts';

const CHECKPOINT_PATH = '/v1/ingest/checkpoint';
/** An ordinary request has its time; a chat with pictures has also what they take on a slow line. */
const SLOWEST_UPLOAD_BYTES_A_MS = 100;
const NO_SESSION = { status: 401, body: { error: 'no_session' } };

export interface CheckpointPoster {
  /** One exchange. The server applies envelopes of one key once. Fails when the server can't be reached. */
  post(
    envelope: CheckpointEnvelope,
    idempotencyKey: string,
  ): Promise<{ readonly status: number; readonly body: unknown }>;
}

export interface CheckpointPosterOptions extends BoxAccess {
  readonly clientVersion?: string | undefined;
}

export function boxCheckpointPoster(options: CheckpointPosterOptions): CheckpointPoster {
  const { clientVersion } = options;
  return {
    async post(envelope, idempotencyKey) {
      if (options.getToken() === null) return NO_SESSION;
      const body = await jsonBlob(envelope);
      const request = {
        method: 'POST',
        path: CHECKPOINT_PATH,
        headers: {
          'content-type': CONTENT_TYPE_JSON,
          'idempotency-key': idempotencyKey,
          ...(clientVersion && { [CLIENT_VERSION_HEADER]: clientVersion }),
        },
        body,
        timeoutMs: REQUEST_TIMEOUT_MS + Math.ceil(body.size / SLOWEST_UPLOAD_BYTES_A_MS),
      };
      const answer = await askBox(options, request);
      if (answer.outcome === 'no_session') return NO_SESSION;
      if (answer.outcome === 'unreachable') throw new Error(answer.reason);
      return { status: answer.status, body: answer.body };
    },
  };
}
