import { sameItems } from '../../state/unchanged.ts';
import { closedRun, type FeedItem, type StepRun } from './turn-feed.ts';

/** What keeps the feed of one answer in its order while the answer grows, and when it is drawn anew. */
export interface FeedMemory {
  /** In which order its members were first placed. */
  readonly ranks: Map<string, number>;
  /** Steps that were drawn alone once, and stay so. */
  readonly pinned: Set<string>;
  /** In which card each step was drawn. */
  readonly anchors: Map<string, string>;
  /** As they were placed last: what hasn't changed is the same object again. */
  readonly placed: Map<string, PlacedItem>;
}

export interface PlacedItem {
  /** Stays the same for as long as the answer lives. */
  readonly key: string;
  readonly item: FeedItem;
}

export function feedMemory(): FeedMemory {
  return { ranks: new Map(), pinned: new Set(), anchors: new Map(), placed: new Map() };
}

/** The feed in the order in which it is drawn: what was placed once keeps its place. */
export function placeFeed(feed: readonly FeedItem[], memory: FeedMemory): readonly PlacedItem[] {
  const { ranks, pinned, anchors } = memory;
  const rankOf = (member: string) => ranks.get(member) ?? Number.POSITIVE_INFINITY;
  const ranked = withRunsTogether(feed, anchors).map((item) => {
    const members = memberKeys(item);
    const anchor = members.reduce((first, member) => (rankOf(member) < rankOf(first) ? member : first));
    return { item, members, anchor, rank: rankOf(anchor) };
  });
  ranked.sort((a, b) => (a.rank === b.rank ? 0 : a.rank - b.rank));
  return ranked.map(({ item, members, anchor }) => {
    for (const member of members) {
      if (!ranks.has(member)) ranks.set(member, ranks.size);
      if (item.kind === 'group') anchors.set(member, anchor);
    }
    if (item.kind === 'step') pinned.add(item.step.key);
    return placedItem(item.kind === 'group' ? `run:${anchor}` : anchor, item, memory);
  });
}

/** A step that fails late splits its run; what was drawn in one card stays in one. */
function withRunsTogether(feed: readonly FeedItem[], anchors: FeedMemory['anchors']): FeedItem[] {
  const cardOf = ({ steps }: StepRun) => anchors.get(steps.find(({ key }) => anchors.has(key))?.key ?? '');
  const cards = new Map<string | undefined, StepRun[]>();
  for (const item of feed) {
    if (item.kind !== 'group') continue;
    const card = cardOf(item.run);
    cards.set(card, [...(cards.get(card) ?? []), item.run]);
  }
  // These are drawn for the first time.
  cards.delete(undefined);
  return feed.flatMap((item): FeedItem | FeedItem[] => {
    const runs = item.kind === 'group' ? cards.get(cardOf(item.run)) : undefined;
    if (item.kind !== 'group' || !runs || runs.length === 1) return item;
    if (runs[0] !== item.run) return [];
    return closedRun(runs.flatMap(({ steps }) => steps)).map((run) => ({ kind: 'group', run }));
  });
}

function memberKeys(item: FeedItem): readonly string[] {
  switch (item.kind) {
    case 'plan':
      return ['plan'];
    case 'group':
      return item.run.steps.map(({ key }) => key);
    case 'step':
      return [item.step.key];
    case 'text':
    case 'compaction':
      return [`${item.kind}:${item.index}`];
  }
}

function placedItem(key: string, item: FeedItem, { placed }: FeedMemory): PlacedItem {
  const known = placed.get(key);
  if (known && sameItems(Object.values(known.item), Object.values(item))) return known;
  const placedNow = { key, item };
  placed.set(key, placedNow);
  return placedNow;
}
