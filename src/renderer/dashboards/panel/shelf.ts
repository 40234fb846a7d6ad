import { useEffectEvent, useLayoutEffect } from 'react';
import type { ArtifactSummary } from '../../../contract/artifacts.ts';
import { readOnce } from '../../state/unchanged.ts';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
import type { ThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { isTurnDraft, type ShownVersion, shownVersion } from '../dashboard-outcome.ts';

/** One dashboard as the panel knows it. */
export interface Picture extends ShownVersion {
  /** Where the chat shows it: «MESSAGE.PART». */
  readonly at: string;
}

export const versionLabel = (version: number) => `версия ${version}`;

/** The latest version of each dashboard that a chat has shown. */
export interface Shelf {
  /** By first appearance. */
  readonly order: readonly string[];
  readonly latest: ReadonlyMap<string, Picture>;
}

export const EMPTY_SHELF: Shelf = { order: [], latest: new Map() };

const shownIn = readOnce(({ content }: Pick<ThreadMessage, 'content'>) =>
  content.flatMap((part, place) => {
    const version = shownOnce(part);
    return version ? [{ version, place }] : [];
  }),
);
const shownOnce = readOnce(shownVersion);
const isDraft = readOnce(isTurnDraft);

/** Until its turn ends, what the last message shows may still be replaced by a better one. */
export function artifactShelf(messages: readonly Pick<ThreadMessage, 'content'>[], running = false): Shelf {
  const latest = new Map<string, Picture>();
  for (const [index, message] of messages.entries()) {
    for (const { version, place } of shownIn(message)) {
      if (running && index === messages.length - 1 && isDraft(version)) continue;
      const known = latest.get(version.artifactId);
      if (!known || version.version >= known.version) {
        latest.set(version.artifactId, { ...version, at: `${index}.${place}` });
      }
    }
  }
  return latest.size === 0 ? EMPTY_SHELF : { order: [...latest.keys()], latest };
}

/** Names one showing of a dashboard. */
const versionKey = (shown: Picture | undefined) => shown && `${shown.version}#${shown.callId}#${shown.at}`;

export const pictureKey = (picture: Picture) => `${picture.artifactId}#${versionKey(picture)}`;

export function sameShelf(one: Shelf, other: Shelf): boolean {
  return (
    one.order.length === other.order.length &&
    one.order.every((id, index) => id === other.order[index]) &&
    freshArtifacts(one, other).length === 0
  );
}

/** The dashboards that were shown, or shown again, since. */
export function freshArtifacts(before: Shelf, after: Shelf): readonly string[] {
  return after.order.filter((id) => versionKey(before.latest.get(id)) !== versionKey(after.latest.get(id)));
}

/** Earlier messages that come later move all places: what was shown before stays the same showing. */
export function keepShowings(before: Shelf, after: Shelf): Shelf {
  const kept = after.order.map((id): [string, Picture] => {
    const [known, now] = [before.latest.get(id), after.latest.get(id)!];
    return [id, known?.version === now.version && known.callId === now.callId ? known : now];
  });
  return { order: after.order, latest: new Map(kept) };
}

/** Tells which dashboards a chat has shown, and which of them the agent shows right now. */
export function useArtifactShelf(
  { thread }: ThreadRuntime,
  onShelf: (shelf: Shelf, isWhole: boolean) => void,
  onShown: (artifactId: string) => void,
): void {
  const report = useEffectEvent(onShelf);
  const show = useEffectEvent(onShown);
  useLayoutEffect(() => {
    let before = thread.state;
    let shelf = artifactShelf(before.messages, before.running);
    report(shelf, before.missing === null);
    return thread.subscribe(() => {
      const { state: now } = thread;
      const { messages, running, missing } = before;
      before = now;
      if (now.messages === messages && now.running === running && now.missing === missing) return;
      const next = artifactShelf(now.messages, now.running);
      // Earlier messages and other variants bring back what was shown long ago.
      const isAnswer = (running || now.running) && now.missing === missing;
      const shown = isAnswer ? next : keepShowings(shelf, next);
      if (sameShelf(shelf, shown) && now.missing === missing) return;
      const fresh = isAnswer ? freshArtifacts(shelf, next) : [];
      shelf = shown;
      report(shelf, now.missing === null);
      for (const id of fresh) show(id);
    });
  }, [thread]);
}

/** A dashboard that the chat itself may never have shown, as the server lists it. */
export function serverHead({ id, headVersion, title }: Pick<ArtifactSummary, 'id' | 'headVersion' | 'title'>): Picture {
  const place = 'server-head';
  return { artifactId: id, version: headVersion, title, saved: true, callId: place, at: place, spec: null };
}

/** What the chat has shown brings its own numbers along: the server's counts only where it is newer. */
export function newer(shown: Picture | undefined, head: Picture | undefined): Picture | undefined {
  return !shown || (head && head.version > shown.version) ? head : shown;
}
