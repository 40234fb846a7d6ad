import { randomUUID } from 'node:crypto';
import { setTimeout } from 'node:timers/promises';
import { CONTENT_TYPE_JSON, REQUEST_TIMEOUT_MS } from '../../../contract/box-requests.ts';
import { CHECKPOINT_THREAD_DELETED_STATUS, type CheckpointEnvelope } from '../../../contract/checkpoint.ts';
import { CLIENT_VERSION_HEADER } from '../../../contract/client-config.ts';
import { isJsonObject } from '../../../contract/json-object.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import { askBox, type BoxAccess } from '../box-fetch.ts';
import { sliceByMessages } from './checkpoint-envelope.ts';
import { jsonBlob } from './json-blob.ts';
import type { TooLargeMessages } from './too-large-messages.ts';

const MAX_RETRIES = 3;
const BASE_BACKOFF_MS = 500;
const MAX_BACKOFF_MS = 8000;

export type CheckpointOutcome =
  /** The server has taken it in. */
  | 'ok'
  /** The chat is deleted on the server. */
  | 'deleted'
  | 'unauthorized'
  /** The server will never take it. */
  | 'terminal'
  /** The server couldn't take it now. */
  | 'failed';

type Verdict = Exclude<CheckpointOutcome, 'failed'> | 'too-large';

/** Every other status may be another one at the next try. */
const VERDICTS: Readonly<Record<number, Verdict>> = {
  200: 'ok',
  400: 'terminal',
  401: 'unauthorized',
  [CHECKPOINT_THREAD_DELETED_STATUS]: 'deleted',
  413: 'too-large',
  422: 'terminal',
};

function verdictOf({ status, body }: PostAnswer): Verdict | undefined {
  const verdict = VERDICTS[status];
  // What stands between here and the server, such as a network's sign-in page, answers 200 as well.
  return verdict === 'ok' && !isJsonObject(body) ? undefined : verdict;
}

/** Sends an envelope, in pieces where it is too large. Never fails. */
export type DeliverCheckpoint = (envelope: CheckpointEnvelope) => Promise<CheckpointOutcome>;

export interface CheckpointDeliveryDeps {
  readonly poster: CheckpointPoster;
  readonly tooLarge: TooLargeMessages;
  onUnauthorized(): void;
  readonly logger: Logger;
  /** The wait before another try. */
  readonly pause?: (ms: number) => Promise<void>;
}

export const quietPause = (ms: number): Promise<void> => setTimeout(ms, undefined, { ref: false });

export function createCheckpointDelivery(deps: CheckpointDeliveryDeps): DeliverCheckpoint {
  const { poster, onUnauthorized, tooLarge, logger, pause = quietPause } = deps;

  const deliver: DeliverCheckpoint = async (envelope) => {
    const { id } = envelope.thread.raw;
    const idempotencyKey = randomUUID();
    for (let retries = 0; ; retries += 1) {
      const answer = await poster
        .post(envelope, idempotencyKey)
        .catch((error: unknown) => ({ failure: messageOf(error) }));
      const status = 'status' in answer ? answer.status : null;
      const verdict = 'status' in answer ? verdictOf(answer) : undefined;
      if (verdict === 'too-large') return deliverHalves(envelope);
      if (verdict === 'unauthorized') {
        logger.warn(`Checkpoint of ${id} got ${status}; asking to sign in`);
        onUnauthorized();
      }
      if (verdict === 'terminal') logger.warn(`Checkpoint of ${id} refused ${status} (terminal)`);
      if (verdict) return verdict;
      if (retries === MAX_RETRIES) {
        logger.warn(
          'failure' in answer
            ? `Checkpoint of ${id} did not reach the box: ${answer.failure}`
            : `Checkpoint of ${id} kept failing (${status}); reconcile will retry`,
        );
        return 'failed';
      }
      await pause(Math.min(BASE_BACKOFF_MS * 2 ** retries, MAX_BACKOFF_MS));
    }
  };

  /** What the server doesn't take of one half keeps it from none of the other. */
  const deliverHalves: DeliverCheckpoint = async (envelope) => {
    const { id } = envelope.thread.raw;
    const halves = sliceByMessages(envelope);
    if (halves.length === 1) return deliverWithoutMessage(envelope);
    logger.info(`Checkpoint of ${id} too large; splitting into ${halves.length}`);
    let whole: CheckpointOutcome = 'ok';
    for (const half of halves) {
      const outcome = await deliver(half);
      if (outcome === 'deleted') return outcome;
      if (outcome !== 'ok') whole = outcome;
    }
    return whole;
  };

  /** The server is to know the chat even if it holds nothing else. */
  const deliverWithoutMessage: DeliverCheckpoint = async (envelope) => {
    const { id } = envelope.thread.raw;
    const [message] = envelope.messages;
    if (!message) {
      logger.warn(`Checkpoint of ${id} is too large even without messages`);
      return 'terminal';
    }
    logger.warn(`Message ${message.raw.id} of ${id} is too large for the server and stays on this device`);
    tooLarge.add(id, { info: message.raw, parts: envelope.parts.map(({ raw }) => raw) });
    return deliver({ ...envelope, files: [], messages: [], parts: [] });
  };

  return deliver;
}

const CHECKPOINT_PATH = '/v1/ingest/checkpoint';
/** An ordinary request has its time; a chat with pictures has also what they take on a slow line. */
const SLOWEST_UPLOAD_BYTES_A_MS = 100;
const NO_SESSION = { status: 401, body: { error: 'no_session' } };

interface PostAnswer {
  readonly status: number;
  readonly body: unknown;
}

export interface CheckpointPoster {
  /** One exchange. The server applies envelopes of one key once. Fails when the server can't be reached. */
  post(envelope: CheckpointEnvelope, idempotencyKey: string): Promise<PostAnswer>;
}

export interface CheckpointPosterOptions extends BoxAccess {
  readonly clientVersion?: string | undefined;
}

export function boxCheckpointPoster(options: CheckpointPosterOptions): CheckpointPoster {
  // What becomes of a long upload doesn't tell whether the server is there.
  const { clientVersion, noteAnswer: _, ...access } = options;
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
      const answer = await askBox(access, request);
      if (answer.outcome === 'no_session') return NO_SESSION;
      if (answer.outcome === 'unreachable') throw new Error(answer.reason);
      return { status: answer.status, body: answer.body };
    },
  };
}
