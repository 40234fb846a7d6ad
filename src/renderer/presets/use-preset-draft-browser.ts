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
  /** The person has sent, written, attached or said something there, or worked in its pages. */
  holdsWork(sessionID: string): boolean;
  showBrowser(): void;
  /** The chat stays, although nothing was sent there. */
  onKept(sessionID: string, presetId: string): void;
  /** A chat that was made too early has gone again. */
  onDiscarded(): void;
}

interface EarlyChat {
  readonly session: SessionRef;
  readonly presetId: string;
}

/**
 * Opens the sites of a preset beside a new chat, which has to be made for it at once. It goes again when the person leaves
 * it as it was.
 */
export function usePresetDraftBrowser({ active, sites, ready, threadSource, ...deps }: PresetDraftBrowser): void {
  const started = useRef(new Set<string>());
  const untouched = useRef<EarlyChat | null>(null);
  const id = active?.id;
  const presetId = active?.draft ? active.presetId : undefined;
  const viewKey = active?.viewKey;

  const isShown = useEffectEvent((key: string) => active?.viewKey === key);
  /** False when it stays. */
  const discard = useEffectEvent(async (left: EarlyChat): Promise<boolean> => {
    // A message that has waited for the same chat says so first.
    await new Promise((resolve) => setTimeout(resolve));
    const { sessionID } = left.session;
    if (deps.holdsWork(sessionID)) {
      deps.onKept(sessionID, left.presetId);
      return false;
    }
    const deleted = await bridge().chat.deleteSession(left.session);
    if (deleted.ok) deps.onDiscarded();
    return true;
  });
  const open = useEffectEvent(async (key: string, preset: string, makeChat: () => Promise<SessionRef>) => {
    const made = { session: await makeChat(), presetId: preset };
    if (isShown(key)) untouched.current = made;
    else if (await discard(made)) return;
    const opened = await bridge().browser.openPresetSites({ sessionID: made.session.sessionID, sites });
    if (opened.ok && isShown(key)) deps.showBrowser();
  });

  useEffect(() => {
    const makeChat = threadSource.current;
    const isWanted = ready && presetId !== undefined && viewKey !== undefined && sites.length > 0;
    if (!isWanted || !makeChat || started.current.has(viewKey)) return;
    started.current.add(viewKey);
    // Tried again when something changes.
    open(viewKey, presetId, makeChat).catch(() => started.current.delete(viewKey));
  }, [ready, presetId, viewKey, sites, threadSource]);

  useEffect(() => {
    const left = untouched.current;
    if (left === null || left.session.sessionID === id) return;
    untouched.current = null;
    discard(left).catch(refusalOf);
  }, [id]);
}
