import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import type { SessionRef } from '../../shared/engine-session.ts';
import { bridge, refusalOf } from '../page-bridge.ts';

/** The chat that is open, as far as it matters here. */
interface ShownChat {
  readonly id: string;
  readonly draft?: boolean;
  readonly viewKey?: string;
  readonly presetId?: string;
}

interface PresetDraftBrowser {
  readonly active: ShownChat | null;
  /** Of the preset. */
  readonly sites: readonly string[];
  /** The engine can make chats. */
  readonly ready: boolean;
  /** Makes the open draft a chat, once; null while no chat is shown. */
  readonly threadSource: RefObject<(() => Promise<SessionRef>) | null>;
  /** The person has written or attached something there. */
  holdsWork(sessionID: string): boolean;
  showBrowser(): void;
  /** A chat that was made too early has gone again. */
  onDiscarded(): void;
}

/**
 * Opens the sites of a preset beside a new chat, which has to be made for it at once. It goes again when the person leaves
 * it as it was.
 */
export function usePresetDraftBrowser({ active, sites, ready, threadSource, ...deps }: PresetDraftBrowser): {
  /** A message of the chat is on its way. */
  sent(sessionID: string): void;
} {
  const started = useRef(new Set<string>());
  const sentChats = useRef(new Set<string>());
  const unsent = useRef<SessionRef | null>(null);
  const id = active?.id;
  const viewKey = active?.draft && active.presetId !== undefined ? active.viewKey : undefined;

  const isShown = useEffectEvent((key: string) => active?.viewKey === key);
  const discard = useEffectEvent(async (session: SessionRef) => {
    if (deps.holdsWork(session.sessionID)) return;
    const deleted = await bridge().chat.deleteSession(session);
    if (deleted.ok) deps.onDiscarded();
  });
  const open = useEffectEvent(async (key: string, makeChat: () => Promise<SessionRef>) => {
    const session = await makeChat();
    const { sessionID } = session;
    const isSent = sentChats.current.has(sessionID);
    if (!isSent && !isShown(key)) return discard(session);
    if (!isSent) unsent.current = session;
    const opened = await bridge().browser.openPresetSites({ sessionID, sites });
    if (opened.ok && isShown(key)) deps.showBrowser();
  });

  useEffect(() => {
    const makeChat = threadSource.current;
    if (!ready || viewKey === undefined || sites.length === 0 || !makeChat || started.current.has(viewKey)) return;
    started.current.add(viewKey);
    // Tried again when something changes.
    open(viewKey, makeChat).catch(() => started.current.delete(viewKey));
  }, [ready, viewKey, sites, threadSource]);

  useEffect(() => {
    const left = unsent.current;
    if (left === null || left.sessionID === id) return;
    unsent.current = null;
    discard(left).catch(refusalOf);
  }, [id]);

  return {
    sent(sessionID) {
      sentChats.current.add(sessionID);
      if (unsent.current?.sessionID === sessionID) unsent.current = null;
    },
  };
}
