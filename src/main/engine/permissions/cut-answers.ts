import { stat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { asJsonObject } from '../../../contract/json-object.ts';
import { allCompletedCalls } from '../../../shared/completed-calls.ts';
import type { EngineMessage } from '../../../shared/engine-session.ts';

/** The disk's clock is read less finely than the engine's. */
const CLOCK_SLACK_MS = 20;

/**
 * Whether the engine has put there what was too long for one of these calls' answers. A name alone doesn't count, since a page
 * can name a path, too: the file came into being while the call ran. Never fails.
 */
export async function holdsCutAnswer(
  spellings: readonly string[],
  history: readonly EngineMessage[],
): Promise<boolean> {
  const paths = spellings.filter((path) => isAbsolute(path));
  const naming = allCompletedCalls(history).filter(
    ({ call: { output } }) => typeof output === 'string' && paths.some((path) => output.includes(path)),
  );
  const [path] = paths;
  const file = naming.length > 0 && path !== undefined ? await stat(path).catch(() => null) : null;
  if (!file?.isFile()) return false;
  return naming.some(({ call }) => {
    const { start, end } = asJsonObject(call.time);
    return Number(start) - CLOCK_SLACK_MS <= file.birthtimeMs && file.birthtimeMs <= Number(end) + CLOCK_SLACK_MS;
  });
}
