import type { ProtocolSession } from '../chromium/devtools-connection.ts';
import { betweenDocuments } from './follow-navigation.ts';
import type { PageSize } from './page-size.ts';
import type { WebFrame } from './web-pages.ts';

/** JPEG halves the resolution of colour: a page that rests is shown by a picture without loss. */
const REST_MS = 150;
/** A change that nobody has asked for, after a rest this long, is a blinking caret more often than not. */
const QUIET_MS = 300;
/** A page that is busy gives no picture by itself: then the lossy one must do. */
const STILL_PATIENCE_MS = 120;
const JPEG_QUALITY = 85;
/** Larger than any view: what Chromium shrinks to it would have to be asked for again after each change of size. */
const LARGEST = 8192;
/** Most of what a person does changes what they see. */
const CHANGES_WITHIN_MS = 1000;
/** A page that is only busy has given a picture by then. */
const BLIND_AFTER_MS = 5000;

interface Waiting {
  readonly after: number;
  readonly signal: AbortSignal;
  readonly giveUp: () => void;
  readonly resolve: (frame: WebFrame | null) => void;
}

/** What a page looks like, picture by picture: only the newest counts, and none is made while nobody draws them. */
export interface PaintedFrames {
  /** Also when the page has got another size. */
  start(session: ProtocolSession): void;
  stop(session: ProtocolSession): void;
  /** The person does something: they see what comes of it as soon as it is there. */
  hurry(): void;
  /** The person has pressed something, typed or turned the wheel: there should be another picture. */
  touched(): void;
  next(after: number, signal: AbortSignal): Promise<WebFrame | null>;
  /** Until the returned function is called, the newest frame stays the newest. */
  hold(): () => void;
  /** The page is gone. */
  end(): void;
}

interface PaintedFramesNeeds extends Pick<PageSize, 'capture'> {
  /** No picture comes. True when it is worth asking for one again. */
  readonly onBlind: () => Promise<boolean>;
}

export function createPaintedFrames({ capture, onBlind }: PaintedFramesNeeds): PaintedFrames {
  const waiting = new Set<Waiting>();
  let newest: WebFrame | null = null;
  let number = 0;
  let handedOver = 0;
  /** Chromium waits for each of them, and would stop for good when some were never sent. */
  let held: (() => void)[] = [];
  let lastPicture = '';
  /** By the pictures that Chromium made of the same: a caret blinks between two of them. */
  const stills = new Map<string, string>();
  let repeats = 0;
  let lastMoment = 0;
  let later: NodeJS.Timeout | undefined;
  let restMs = REST_MS;
  let stopListening: (() => void) | null = null;
  let ended = false;
  let painting: ProtocolSession | null = null;
  let holders = 0;
  /** A picture that was begun before the view changed may show what nobody should see, or have another size. */
  let views = 0;
  /** Run until there is a picture, whatever it shows. */
  let changes: NodeJS.Timeout | undefined;
  let blind: NodeJS.Timeout | undefined;

  function see(): void {
    clearTimeout(changes);
    clearTimeout(blind);
    changes = undefined;
    blind = undefined;
  }

  async function endBlindness(): Promise<void> {
    const sees = await onBlind();
    see();
    if (sees) stillNow();
  }

  function take(frame: Omit<WebFrame, 'number'>): void {
    number += 1;
    newest = { ...frame, number };
    for (const wait of [...waiting]) if (number > wait.after) handOver(wait, newest);
  }

  function handOver(wait: Waiting, frame: WebFrame | null): void {
    waiting.delete(wait);
    wait.signal.removeEventListener('abort', wait.giveUp);
    wait.resolve(frame);
    if (!frame) return;
    handedOver = frame.number;
    if (held.length === 0) return;
    for (const answer of held) answer();
    held = [];
    // Chromium has left out what it painted while it waited for them, perhaps for good.
    if (painting && holders === 0) stillLater(painting);
  }

  async function takeStill(session: ProtocolSession): Promise<void> {
    const [picture, repeatsBefore, viewBefore] = [lastPicture, repeats, views];
    blind ??= setTimeout(() => void endBlindness(), BLIND_AFTER_MS);
    const data = await capture(session, { format: 'png', optimizeForSpeed: true }).finally(see);
    if (picture !== lastPicture || views !== viewBefore) return;
    clearTimeout(later);
    // Only what Chromium painted for the still tells for sure that both show the same.
    if (repeats > repeatsBefore) remember(picture, data);
    take({ contentType: 'image/png', base64: data });
  }

  function remember(picture: string, still: string): void {
    const [oldest] = stills.keys();
    if (oldest !== undefined && stills.size > 1) stills.delete(oldest);
    stills.set(picture, still);
  }

  /** Fails when the page has gone, or is hidden. */
  const still = (session: ProtocolSession) => void takeStill(session).catch(() => {});
  const stillNow = () => {
    if (painting && holders === 0) still(painting);
  };
  const stillLater = (session: ProtocolSession) => {
    clearTimeout(later);
    later = setTimeout(still, restMs, session);
  };

  function show(session: ProtocolSession, data: string, answer: () => void): void {
    const pause = Date.now() - lastMoment;
    const quiet = newest !== null && pause > QUIET_MS;
    lastMoment += pause;
    lastPicture = data;
    clearTimeout(later);
    const known = stills.get(data);
    if (known) {
      take({ contentType: 'image/png', base64: known });
      answer();
      return;
    }
    if (quiet) {
      // Else the colours of the whole page would blink with the caret.
      later = setTimeout(() => take({ contentType: 'image/jpeg', base64: data }), STILL_PATIENCE_MS);
      still(session);
      answer();
      return;
    }
    const hadRoom = handedOver === number;
    take({ contentType: 'image/jpeg', base64: data });
    // One picture may wait here, and one more in Chromium.
    if (hadRoom || handedOver === number) answer();
    else held.push(answer);
    // On a busy machine a page that moves pauses longer, and stills would slow it down further.
    restMs = pause > QUIET_MS ? REST_MS : Math.max(REST_MS, 2 * pause);
    stillLater(session);
  }

  /** Often Chromium tells of no picture in the new size, or of one more in the old. */
  function resize(session: ProtocolSession): void {
    views += 1;
    lastPicture = '';
    stills.clear();
    restMs = REST_MS;
    if (holders === 0) stillLater(session);
  }

  return {
    start(session) {
      if (stopListening) {
        resize(session);
        return;
      }
      painting = session;
      stopListening = session.on('Page.screencastFrame', ({ data, sessionId }) => {
        see();
        const answer = () => void session.send('Page.screencastFrameAck', { sessionId }).catch(() => {});
        if (holders > 0) {
          answer();
          return;
        }
        // A still makes Chromium paint once more, the same to the last byte: stills would follow stills for ever.
        if (data === lastPicture) {
          repeats += 1;
          answer();
        } else show(session, data, answer);
      });
      const options = { format: 'jpeg', quality: JPEG_QUALITY, maxWidth: LARGEST, maxHeight: LARGEST } as const;
      // It may have been hidden again by the time that Chromium takes it.
      const begin = async () => painting === session && session.send('Page.startScreencast', options);
      betweenDocuments(begin).catch(() => {});
      // A page in which nothing changes gives no picture by itself.
      restMs = REST_MS;
      stillLater(session);
    },
    stop(session) {
      stopListening?.();
      stopListening = null;
      painting = null;
      held = [];
      lastPicture = '';
      stills.clear();
      clearTimeout(later);
      see();
      session.send('Page.stopScreencast').catch(() => {});
    },
    hurry() {
      lastMoment = Date.now();
    },
    touched() {
      changes ??= setTimeout(() => {
        changes = undefined;
        stillNow();
      }, CHANGES_WITHIN_MS);
    },
    next(after, signal) {
      if (ended || signal.aborted) return Promise.resolve(null);
      return new Promise((resolve) => {
        const wait: Waiting = { after, signal, resolve, giveUp: () => handOver(wait, null) };
        if (newest && newest.number > after) {
          handOver(wait, newest);
          return;
        }
        waiting.add(wait);
        signal.addEventListener('abort', wait.giveUp);
      });
    },
    hold() {
      holders += 1;
      views += 1;
      clearTimeout(later);
      let isOver = false;
      return () => {
        if (isOver) return;
        isOver = true;
        holders -= 1;
        views += 1;
        stillNow();
      };
    },
    end() {
      ended = true;
      clearTimeout(later);
      see();
      newest = null;
      for (const wait of [...waiting]) handOver(wait, null);
    },
  };
}
