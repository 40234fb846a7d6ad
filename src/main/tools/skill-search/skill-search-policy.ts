import { setTimeout as pause } from 'node:timers/promises';
import { clientConfigSchema, clientSupportsSearch } from '../../../contract/client-config.ts';
import { SYSTEM_SKILL_NAMES } from '../../../contract/system-skill-names.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';

const FRESH_MS = 60_000;
const WAIT_MS = 1000;
const BACKOFF_MS = 5000;

/** Which skills the model reads of in every request; the others it has to search for. */
export interface SkillsPolicy {
  /** Otherwise the model reads of all of them. */
  readonly search: boolean;
  readonly keep: readonly string[];
}

export interface SkillSearchPolicyDeps {
  /** Asks the server for its client configuration. */
  read(): Promise<BoxReply>;
  /** The skills that the server offers the person; rejects when it doesn't say. */
  listOffered(): Promise<readonly { readonly name: string; readonly orvanta?: boolean }[]>;
  readonly clientVersion?: string | undefined;
  readonly logger: Logger;
  nowMs?(): number;
  readonly freshMs?: number;
  readonly waitMs?: number;
}

export interface SkillSearchPolicy {
  /** Never fails, and hardly waits: while the server says nothing, its last word holds. */
  current(): Promise<SkillsPolicy>;
}

export function skillSearchPolicy(deps: SkillSearchPolicyDeps): SkillSearchPolicy {
  const { read, listOffered, clientVersion, logger } = deps;
  const { nowMs = Date.now, freshMs = FRESH_MS, waitMs = WAIT_MS } = deps;
  let search = false;
  let marked: readonly string[] = [];
  let freshUntilMs = 0;
  let nextReadingMs = 0;
  let reading: Promise<void> | null = null;

  /** False when the server gave no configuration. */
  const readPolicy = async (): Promise<boolean> => {
    const answer = await read();
    const config = answer.outcome === 'response' && answer.status === 200 && clientConfigSchema.safeParse(answer.body);
    if (!config || config.error) return false;
    const wanted = config.data.dynamicToolSearch && clientSupportsSearch(clientVersion);
    const offered = wanted ? await listOffered() : [];
    // A server that marks none of its skills doesn't know of the search: trimmed, the list would lose them all.
    const marks = offered.length === 0 || offered.some(({ orvanta }) => orvanta !== undefined);
    search = wanted && marks;
    marked = offered.filter(({ orvanta }) => orvanta).map(({ name }) => name);
    freshUntilMs = nowMs() + freshMs;
    return true;
  };

  const startReading = async () => {
    const done = await readPolicy().catch((error: unknown) => {
      logger.warn('chat: could not read the skill search policy', { error: messageOf(error) });
      return false;
    });
    if (!done) nextReadingMs = nowMs() + BACKOFF_MS;
    reading = null;
  };

  return {
    async current() {
      const now = nowMs();
      if (now >= freshUntilMs && now >= nextReadingMs) {
        reading ??= startReading();
        await Promise.race([reading, pause(waitMs, undefined, { ref: false })]);
      }
      return { search, keep: [...new Set([...SYSTEM_SKILL_NAMES, ...marked])] };
    },
  };
}
