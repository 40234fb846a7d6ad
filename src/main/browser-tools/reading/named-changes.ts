/*
 * Gets the lines that tell what has changed on a page and, when some concern fields without
 * numbers, asks for them again with the fields read anew. The first answer is always kept as a
 * fallback, so a failed second round costs only the names.
 */
import type { ChangesRequest, PageChanges } from '../../../page-scripts/commands/reading-commands.ts';
import type { PageLink } from '../../browser/agent/page-link.ts';
import { readFields, specsOf } from './page-fields.ts';
import { unlessUnanswered } from './page-silence.ts';

type ChangesHere = Extract<PageChanges, { readonly needFields: boolean }>;

/** What the page shows otherwise than before; null when it is another page. New fields are named as `look` does. */
export async function pageChanges(link: PageLink, request: ChangesRequest = {}): Promise<ChangesHere | null> {
  const changes = await unlessUnanswered(link.bridge('changes', request), () => null);
  return changes && !changes.page ? withFields(link, changes, request) : null;
}

export async function withFields<Changes extends Pick<ChangesHere, 'lines' | 'needFields'>>(
  link: PageLink,
  changes: Changes,
  request: ChangesRequest = {},
): Promise<Changes> {
  if (!changes.needFields) return changes;
  const again = async () => {
    const fields = specsOf(await readFields(link));
    // Coming after the spread, `wait: false` overrides whatever the request said, so the second
    // round doesn't wait again.
    return link.bridge('changes', { ...request, wait: false, fields });
  };
  const named = await unlessUnanswered(again(), () => null);
  // Only the lines are replaced: what else the caller's answer holds, such as its kind and time,
  // stays from the first round.
  return named && !named.page ? { ...changes, lines: named.lines } : changes;
}
