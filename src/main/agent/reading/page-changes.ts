/*
 * Asks the page's scripts what has changed and, if they need the form fields for it, reads these
 * through the browser and asks once more.
 */
import type { TabSpirit } from '../../browser/agent/tab-spirit.ts';
import type { ChangesRequest, PageChanges } from '../../page-commands/reading-commands.ts';
import { readFields, specsOf } from './page-fields.ts';
import { unlessUnanswered } from './page-silence.ts';

type ChangesHere = Extract<PageChanges, { readonly needFields: boolean }>;

/** What the page shows otherwise than before; null when it is another page. New fields are named as `look` does. */
export async function pageChanges(spirit: TabSpirit, request: ChangesRequest = {}): Promise<ChangesHere | null> {
  const changes = await unlessUnanswered(spirit.bridge('changes', request), () => null);
  // Null stands both for another page and for a page that gave no answer.
  return changes && !changes.page ? withFields(spirit, changes, request) : null;
}

export async function withFields<Changes extends Pick<ChangesHere, 'lines' | 'needFields'>>(
  spirit: TabSpirit,
  changes: Changes,
  request: ChangesRequest = {},
): Promise<Changes> {
  if (!changes.needFields) return changes;
  const again = async () => {
    const fields = specsOf(await readFields(spirit));
    // `wait: false` comes after the request and so overrides it: the change has already happened.
    return spirit.bridge('changes', { ...request, wait: false, fields });
  };
  const named = await unlessUnanswered(again(), () => null);
  // Only the lines come from the second answer; without one, the first lines stay.
  return named && !named.page ? { ...changes, lines: named.lines } : changes;
}
