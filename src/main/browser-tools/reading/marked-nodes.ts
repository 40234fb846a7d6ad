import { createLanes, type InLane } from '../../../shared/lanes.ts';
import type { PageLink } from '../../browser/agent/page-link.ts';
import { unlessUnanswered } from './page-silence.ts';

interface Marked {
  readonly selector: string;
  readonly most: number;
}

const lanes = new WeakMap<PageLink, InLane>();

/**
 * Asks about marked elements by the browser's numbers, also in components and in frames of the same site. What fails for
 * one of them, as it has left the page, is left out.
 */
export function eachMarked<Found>(
  link: PageLink,
  marked: Marked,
  ask: (nodeId: number) => Promise<Found>,
): Promise<readonly Found[]> {
  const inLane = lanes.get(link) ?? createLanes();
  lanes.set(link, inLane);
  // Whoever asks for the document takes the numbers from everybody who has asked before.
  return inLane('numbers', async () => {
    const nodes = (await find(link, marked.selector)).slice(0, marked.most);
    const found = await Promise.all(
      nodes.map((nodeId) =>
        unlessUnanswered(
          ask(nodeId).then((value) => [value]),
          () => [],
        ),
      ),
    );
    return found.flat();
  });
}

async function find({ command }: PageLink, query: string): Promise<readonly number[]> {
  // Only what was asked for is searched.
  await command('DOM.getDocument', { depth: 0 });
  const { searchId, resultCount } = await command('DOM.performSearch', { query });
  try {
    if (resultCount === 0) return [];
    const { nodeIds } = await command('DOM.getSearchResults', { searchId, fromIndex: 0, toIndex: resultCount });
    return nodeIds;
  } finally {
    command('DOM.discardSearchResults', { searchId }).catch(() => {}); // It has gone with its page.
  }
}
