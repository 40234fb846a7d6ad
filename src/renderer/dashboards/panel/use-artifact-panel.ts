import { useEffect, useEffectEvent, useState } from 'react';
import type { ArtifactSummary } from '../../../contract/artifacts.ts';
import {
  type ArtifactTabs,
  closeArtifactTab,
  keepKnownTabs,
  NO_ARTIFACT_TABS,
  openArtifactTab,
} from './artifact-tabs.ts';
import { EMPTY_SHELF, newer, type Picture, type Shelf, serverHead } from './shelf.ts';

/** The dashboards of one chat, and which of them are open beside it. */
interface ChatPictures {
  /** The key of the chat's view; null without a chat. */
  readonly view: string | null;
  readonly tabs: ArtifactTabs;
  /** The tab that was in front last. */
  readonly last: string | null;
  readonly shelf: Shelf;
  /** All of the chat's messages have been looked through. */
  readonly isWhole: boolean;
  /** How many dashboards the chat had when it was opened; null while it has none. */
  readonly inherited: number | null;
  /** Opened from elsewhere, as the server lists them. */
  readonly heads: ReadonlyMap<string, Picture>;
}

const picturesOf = (view: string | null): ChatPictures => ({
  ...{ view, tabs: NO_ARTIFACT_TABS, last: null, shelf: EMPTY_SHELF },
  ...{ isWhole: false, inherited: null, heads: new Map() },
});

const knownIds = ({ shelf, heads }: ChatPictures) => new Set([...shelf.order, ...heads.keys()]);

function withTab(pictures: ChatPictures, id: string): ChatPictures {
  return { ...pictures, tabs: openArtifactTab(pictures.tabs, id), last: id };
}

function withShelf(pictures: ChatPictures, next: Shelf, isWhole: boolean): ChatPictures {
  const { shelf: before } = pictures;
  // A view that is built anew has the chat's last messages first: what stands in the others is still there.
  const shelf = isWhole
    ? next
    : {
        order: [...new Set([...before.order, ...next.order])],
        latest: new Map([...before.latest, ...next.latest]),
      };
  const isKnown = pictures.isWhole && pictures.inherited !== null;
  const inherited = next.order.length === 0 ? null : isKnown ? pictures.inherited : next.order.length;
  const changed = { ...pictures, shelf, isWhole, inherited };
  return { ...changed, tabs: keepKnownTabs(pictures.tabs, knownIds(changed)) };
}

interface Summon {
  readonly picture: Picture;
  /** The chat beside which it opens; null is whichever is open. */
  readonly target: string | null;
  readonly from: string | null;
}

/** Which dashboards stand in the side panel of the open chat. `view` is the key of its view. */
export function useArtifactPanel(view: string | null, showPanel: () => void) {
  const [kept, setKept] = useState(() => picturesOf(view));
  const [summoned, setSummoned] = useState<Summon | null>(null);
  const state = kept.view === view ? kept : picturesOf(view);
  const change = (next: (pictures: ChatPictures) => ChatPictures) =>
    setKept((before) => next(before.view === view ? before : picturesOf(view)));

  const { tabs, shelf, heads, inherited } = state;
  const known = new Map(
    [...knownIds(state)].flatMap((id) => {
      const picture = newer(shelf.latest.get(id), heads.get(id));
      return picture ? [[id, picture]] : [];
    }),
  );
  const open = (id: string, show = showPanel) => {
    change((pictures) => withTab(pictures, id));
    show();
  };

  const carryOut = useEffectEvent(({ picture, target, from }: Summon) => {
    if (view === null) return;
    if (target === null || target === view) {
      const { artifactId: id } = picture;
      change((pictures) => withTab({ ...pictures, heads: new Map([...pictures.heads, [id, picture]]) }, id));
      showPanel();
    } else if (view === from) return;
    setSummoned(null);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: it waits until its chat is open
  useEffect(() => {
    if (summoned) carryOut(summoned);
  }, [summoned, view]);

  return {
    /** The one in front. */
    picture: known.get(tabs.active ?? '') ?? null,
    /** Those that have a tab. */
    pictures: tabs.open.flatMap((id) => known.get(id) ?? []),
    /** All that can be opened. */
    shelf: [...known.values()],
    addedDashboards: inherited === null ? 0 : Math.max(0, known.size - inherited),
    setShelf: (next: Shelf, isWhole: boolean) => change((pictures) => withShelf(pictures, next, isWhole)),
    open,
    close: (id: string) => change((pictures) => ({ ...pictures, tabs: closeArtifactTab(pictures.tabs, id) })),
    /** Something else comes to the front; their tabs stay. */
    leavePictures: () => change((pictures) => ({ ...pictures, tabs: { ...pictures.tabs, active: null } })),
    /** Opens what was open last; false when there is nothing. */
    showPictures(): boolean {
      const last = state.last !== null && tabs.open.includes(state.last) ? state.last : null;
      const id = last ?? tabs.open.at(-1) ?? shelf.order.at(-1) ?? [...heads.keys()].at(-1);
      if (id !== undefined) open(id);
      return id !== undefined;
    },
    /** Opens a dashboard beside another chat, once that is open. */
    summon: (record: ArtifactSummary, target: string | null) =>
      setSummoned({ picture: serverHead(record), target, from: view }),
    cancelSummon: () => setSummoned(null),
  };
}
