/*
 * Checks how a chat's messages become a shelf of latest versions, how two shelves are compared,
 * and how the open tabs follow. Messages are written as short strings that `shown` expands into
 * tool calls, and `latest` folds a shelf back into strings, so that each expectation reads as id,
 * version and place. The tab cases use plain objects and need no messages.
 */
import { expect, test } from 'vitest';
import { SHOW_ARTIFACT } from '../../../contract/tool-names.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { closeArtifactTab, keepKnownTabs, openArtifactTab } from './artifact-tabs.ts';
import { artifactShelf, EMPTY_SHELF, freshArtifacts, keepShowings, newer, sameShelf, serverHead } from './shelf.ts';

/** Written as «sales 2», and as «sales 2 draft» for one that its turn may still replace. */
function shown(text: string, toolCallId = text): ToolCallPart {
  // «sales 2 draft» splits into id, version 2 and a third word, which makes the spec's version 2.
  // Without that word `draft` is undefined and the spec's version is 1.
  const [artifactId, version, draft] = text.split(' ');
  const metadata = { artifact: { artifactId, version: Number(version), title: 'Продажи' } };
  const args = { spec: { version: draft ? 2 : 1 } };
  return { type: 'tool-call', toolCallId, toolName: SHOW_ARTIFACT, args, artifact: { metadata } };
}
/**
 * The call id defaults to the text, so equal texts in two messages share one call id and differ
 * only by place.
 */
const message = (...texts: string[]) => ({ content: texts.map((text) => shown(text)) });
const latest = (shelf: ReturnType<typeof artifactShelf>) =>
  shelf.order.map((id) => `${id} ${shelf.latest.get(id)?.version} at ${shelf.latest.get(id)?.at}`);

test.each([
  [
    'the newest version of each',
    [message('sales 1', 'stock 1'), message('sales 2')],
    ['sales 2 at 1.0', 'stock 1 at 0.1'],
  ],
  ['the later of two equal versions', [message('sales 2'), message('sales 2')], ['sales 2 at 1.0']],
  ['no older version that was shown again', [message('sales 3'), message('sales 2')], ['sales 3 at 0.0']],
  ['nothing of a failed call', [{ content: [{ ...shown('sales 1'), isError: true as const }] }], []],
])('a chat’s shelf holds %s', (_, messages, expected) => {
  expect(latest(artifactShelf(messages))).toEqual(expected);
});

test('a draft waits for the end of its turn, and is then shown anew', () => {
  // While the turn runs, only drafts in the last message are skipped: the draft in message 0
  // counts, the one in message 1 doesn't. Once the turn is over, version 2 at 1.0 replaces version
  // 1 at 0.0.
  const messages = [message('sales 1 draft'), message('sales 2 draft')];
  const during = artifactShelf(messages, true);
  expect(latest(during)).toEqual(['sales 1 at 0.0']);
  const after = artifactShelf(messages);
  expect(freshArtifacts(during, after)).toEqual(['sales']);
  expect(sameShelf(during, after)).toBe(false);
  expect(sameShelf(after, artifactShelf(messages))).toBe(true);
});

test('earlier messages that come later change no showing that was there', () => {
  const before = artifactShelf([message('sales 1')]);
  // The new first message moves sales from 0.0 to 1.0, which alone makes it look fresh. Its
  // version and call id are unchanged, so `keepShowings` brings back the earlier picture and only
  // stock remains.
  const moved = artifactShelf([message('stock 1'), message('sales 1')]);
  expect(freshArtifacts(before, moved)).toEqual(['stock', 'sales']);
  expect(freshArtifacts(before, keepShowings(before, moved))).toEqual(['stock']);
});

test('what the server lists counts only where it is newer than what the chat has shown', () => {
  const picture = artifactShelf([message('sales 5')]).latest.get('sales')!;
  const head = (headVersion: number) => serverHead({ id: 'sales', headVersion, title: 'Продажи' });
  // On equal versions the chat's own object must come back, not a copy, hence `toBe`.
  expect(newer(picture, head(5))).toBe(picture);
  expect(newer(picture, head(6))).toMatchObject({ version: 6, saved: true });
  expect(newer(undefined, undefined)).toBe(undefined);
  expect(EMPTY_SHELF.order).toEqual([]);
});

const tabs = (active: string | null, ...open: string[]) => ({ open, active });

// Closing the active tab activates its right neighbour, or the left one at the end; closing the
// last tab leaves null.
test.each([
  ['the active one in the middle', tabs('b', 'a', 'b', 'c'), 'b', tabs('c', 'a', 'c')],
  ['the active one at the end', tabs('c', 'a', 'b', 'c'), 'c', tabs('b', 'a', 'b')],
  ['the only one', tabs('a', 'a'), 'a', tabs(null)],
  ['one that isn’t active', tabs('a', 'a', 'b'), 'b', tabs('a', 'a')],
  ['one that isn’t there', tabs('a', 'a'), 'x', tabs('a', 'a')],
])('of the tabs %s is closed', (_, before, id, after) => {
  expect(closeArtifactTab(before, id)).toEqual(after);
});

test('a tab that is open already only comes to the front, and those of gone dashboards close', () => {
  expect(openArtifactTab(tabs('b', 'a', 'b'), 'a')).toEqual(tabs('a', 'a', 'b'));
  // Unlike closing by hand, losing the active tab this way moves to no neighbour: a stays open but
  // nothing is active.
  expect(keepKnownTabs(tabs('b', 'a', 'b'), new Set(['a']))).toEqual(tabs(null, 'a'));
});
