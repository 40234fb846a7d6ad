/*
 * Answers whether failure reporting is allowed from a cached value, asking the server again once
 * that value is a minute old. Callers share one request in flight and wait for it a second at
 * most, then get whatever value is held, which starts as `false`.
 */
import { clientConfigSchema } from '../../contract/client-config.ts';
import type { BoxReply } from '../../shared/box-reply.ts';
import type { Logger } from '../log/logger.ts';

const TRUSTED_MS = 60_000;
const PATIENCE_MS = 1_000;

export interface FailureReporterSwitchDeps {
  /** `GET /v1/client-config`. */
  read(): Promise<BoxReply>;
  readonly logger: Logger;
}

/** Whether the organisation lets the agent report failures of its tools. */
export interface FailureReporterSwitch {
  allowed(): Promise<boolean>;
}

export function createFailureReporterSwitch({ read, logger }: FailureReporterSwitchDeps): FailureReporterSwitch {
  let value = false;
  let readAt = Number.NEGATIVE_INFINITY;
  let reading: Promise<void> | null = null;

  const refresh = async () => {
    try {
      const reply = await read();
      if (reply.outcome !== 'response') throw new Error(`The server gave no answer: ${reply.outcome}`);
      if (reply.status !== 200) throw new Error(`The server answered ${reply.status}`);
      // A body that fails the schema throws here, before `value` and `readAt` change, so the old
      // word stays and the next call asks again.
      value = clientConfigSchema.parse(reply.body).failureReporterEnabled;
      readAt = performance.now();
    } catch (error) {
      logger.warn('chat: could not read the failure reporter switch', { error });
    }
  };

  return {
    async allowed() {
      if (performance.now() - readAt < TRUSTED_MS) return value;
      // Clearing `reading` matters: a settled promise left here would stop all later requests.
      reading ??= refresh().finally(() => {
        reading = null;
      });
      // A turn doesn't wait for a slow server: the answer will do for the next one.
      await Promise.race([reading, new Promise((settle) => setTimeout(settle, PATIENCE_MS).unref())]);
      return value;
    },
  };
}
