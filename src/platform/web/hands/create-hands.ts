import { devNull } from 'node:os';
import { setTimeout as pause } from 'node:timers/promises';
import type { ProtocolSession } from '../../chromium/devtools-connection.ts';
import type { FrameProcess } from '../../chromium/frame-processes.ts';
import type { Copied, WebInput, WebViewNews } from '../../messages/web-view.ts';
import type { WebFileRequest, WebPageEvent } from '../web-pages.ts';
import { chooseFilesIn } from './choose-files.ts';
import { createFrameWatch } from './frame-watch.ts';
import { type KeyInput, keyEvent, type PointerInput, pastes, pointerEvent } from './input-events.ts';
import type { WebClipboard } from './web-clipboard.ts';
import { createWheel } from './wheel.ts';

type Touch = Extract<WebPageEvent, { kind: 'touched' }>['how'];

/** What a person does in a page, and what the page shows them beside its picture. */
export interface Hands {
  /** For each process that has frames of the page, before their first script. */
  enter(process: FrameProcess): void;
  input(input: WebInput): void;
  /** A page that isn't seen lets go of all that is held in it. */
  show(shown: boolean): void;
  dispose(): void;
}

interface HandsNeeds {
  readonly session: ProtocolSession;
  readonly targetId: string;
  readonly clipboard: WebClipboard;
  readonly chooseFiles: (request: WebFileRequest) => Promise<readonly string[] | null>;
  /** Awaited before a press or a key reaches the page; null when there is nothing to wait for. */
  readonly beforeTouch: () => Promise<unknown> | null;
  readonly onNews: (news: WebViewNews) => void;
  readonly onTouched: (how: Touch) => void;
}

/** Moves that Chromium may have on their way; a page that is busy gets the latest one when it has done with these. */
const MOST_MOVES = 2;
/** A page or a frame that hangs must not hold up what else there is. */
const MOST_HOLD_MS = 1000;
const COPY_IS_TOLD_MS = 1000;
const DRAG_EVENTS = { enter: 'dragEnter', over: 'dragOver', leave: 'dragCancel', drop: 'drop' } as const;
const DRAG_COPIES = 1;

export function createHands(needs: HandsNeeds): Hands {
  const { session, clipboard, onNews, onTouched } = needs;
  /** Commands take effect in the order in which they are sent; a page that is gone needs none. */
  const send: ProtocolSession['send'] = (...command) => {
    const answer = session.send(...command);
    answer.catch(() => {});
    return answer;
  };
  const frames = createFrameWatch(onNews);
  const wheel = createWheel({
    send: (event) => send('Input.dispatchMouseEvent', event),
    overNumber: frames.overNumber,
  });
  const pressedKeys = new Map<string, KeyInput>();
  let pointer: PointerInput | null = null;
  let focused = false;
  let leftAt = Number.NEGATIVE_INFINITY;
  let lastCopy = '';
  let onTheirWay = 0;
  let waitingMove: PointerInput | null = null;
  /**
   * Until a press has arrived, Chromium has what is typed go to the frame that had the keyboard before. Of two presses
   * under way in frames of different sites, either may get it.
   */
  let pressing: Promise<void> | null = null;
  /** It pastes what comes next. */
  let pasting: KeyInput | null = null;
  /** What has come while something else had to be done first. */
  let held: WebInput[] | null = null;

  const press = (key: KeyInput) => send('Input.dispatchKeyEvent', keyEvent(key));

  function move(to: PointerInput): void {
    // Chromium loses what is dragged when something else is on its way with the move that begins it.
    if (onTheirWay >= (to.buttons ? 1 : MOST_MOVES)) {
      waitingMove = to;
      return;
    }
    sendPointer(to);
  }

  function sendPointer(input: PointerInput): void {
    onTheirWay += 1;
    const done = () => {
      onTheirWay -= 1;
      if (pressing === arrived) pressing = null;
      flushMove();
    };
    const isPress = input.type === 'down';
    const answer = send('Input.dispatchMouseEvent', pointerEvent(input));
    // That the keyboard goes to another frame now, the frame tells by itself, and Chromium may hear the answer first.
    const all = isPress ? answer.then(frames.heard) : answer;
    // The end of a drag may swallow it.
    const arrived = Promise.race([all, pause(MOST_HOLD_MS, null, { ref: false })]).then(done, done);
    if (isPress) pressing = arrived;
  }

  function flushMove(): void {
    const to = waitingMove;
    waitingMove = null;
    if (to) move(to);
  }

  function point(input: PointerInput): void {
    pointer = input;
    if (input.type === 'move') {
      move(input);
      return;
    }
    // Where it happens is told by itself.
    waitingMove = null;
    sendPointer(input);
  }

  function pressKey(input: KeyInput): void {
    if (input.type === 'down') pressedKeys.set(input.code, input);
    else pressedKeys.delete(input.code);
    // The system would end what is dragged.
    if (input.key === 'Escape' && pointer?.buttons) void send('Input.cancelDragging');
    void press(input);
  }

  async function paste(content: Extract<WebInput, { kind: 'paste' }>): Promise<void> {
    const key = pasting;
    pasting = null;
    await clipboard.write(content);
    if (key) pressKey(key);
    else void send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: ['paste'] });
  }

  async function copyPicture(): Promise<void> {
    const url = await frames.picture();
    if (url !== null) await clipboard.copyPicture(url);
  }

  /** Other inputs take another road to the page, and would overtake it. */
  async function holdOthers(work: Promise<unknown>, then = () => {}): Promise<void> {
    held = [];
    await Promise.race([work, pause(MOST_HOLD_MS, null, { ref: false })]);
    const later = held;
    held = null;
    then();
    for (const input of later) take(input);
  }

  function take(input: WebInput): void {
    if (held) {
      held.push(input);
      return;
    }
    const how = touchOf(input);
    // A page that is gone needs no input.
    const isTouch = how !== null && how !== 'wheel';
    const before = isTouch ? needs.beforeTouch()?.catch(() => {}) : null;
    if (before || (isTouch && pressing)) void holdOthers(Promise.all([before, pressing]), () => act(input));
    else act(input);
  }

  function act(input: WebInput): void {
    if (pasting && input.kind !== 'paste') {
      pressKey(pasting);
      pasting = null;
    }
    switch (input.kind) {
      case 'pointer':
        point(input);
        break;
      case 'wheel':
        wheel.turn(input);
        break;
      case 'key':
        if (input.type === 'down' && pastes(input)) pasting = input;
        else pressKey(input);
        break;
      case 'composition': {
        const { text, start, end } = input;
        void send('Input.imeSetComposition', { text, selectionStart: start, selectionEnd: end });
        break;
      }
      case 'text':
        void send('Input.insertText', { text: input.text });
        break;
      case 'paste':
        void holdOthers(paste(input));
        break;
      case 'files':
        drag(input);
        break;
      case 'focus':
        focused = input.focused;
        frames.focus(focused);
        if (!input.focused) {
          leftAt = performance.now();
          letGo();
        }
        break;
      case 'control':
        void holdOthers(frames.choose(input.id, input.value));
        break;
      case 'copy-picture':
        copyPicture().catch(() => {}); // The page has just left it.
        break;
    }
  }

  function drag({ type, x, y, paths }: Extract<WebInput, { kind: 'files' }>): void {
    const isEmptyDrop = type === 'drop' && paths.length === 0;
    // What is dropped is known at the end only, but sites ask before whether there are files.
    const data = { items: [], files: type === 'drop' ? [...paths] : [devNull], dragOperationsMask: DRAG_COPIES };
    void send('Input.dispatchDragEvent', { type: DRAG_EVENTS[isEmptyDrop ? 'leave' : type], x, y, data });
  }

  function letGo(): void {
    for (const key of pressedKeys.values()) void press({ ...key, type: 'up' });
    pressedKeys.clear();
    if (pointer?.buttons) point({ ...pointer, type: 'up', buttons: 0 });
    wheel.stop();
  }

  /**
   * Sites may copy without a press: never what somebody is to paste who works elsewhere. Yet a copy takes a moment to be
   * told, and by then the person may be where they paste it.
   */
  function tellCopy(content: Copied): void {
    const copy = JSON.stringify(content);
    const isLate = !focused && (copy === lastCopy || performance.now() - leftAt > COPY_IS_TOLD_MS);
    if (isLate) return;
    lastCopy = copy;
    onNews({ kind: 'copied', ...content });
  }

  return {
    enter(process) {
      frames.enter(process);
      wheel.enter(process);
      chooseFilesIn(process, needs.chooseFiles);
    },
    input(input) {
      const how = touchOf(input);
      if (how) {
        clipboard.tell(tellCopy);
        onTouched(how);
      }
      take(input);
    },
    show(shown) {
      if (shown) return;
      focused = false;
      letGo();
    },
    dispose() {
      wheel.stop();
    },
  };
}

const MODIFIERS: ReadonlySet<string> = new Set(['Shift', 'Control', 'Alt', 'Meta', 'AltGraph', 'CapsLock', 'Fn']);

function touchOf(input: WebInput): Touch | null {
  switch (input.kind) {
    case 'pointer':
      return input.type === 'down' ? 'press' : null;
    case 'files':
      return input.type === 'drop' ? 'press' : null;
    case 'wheel':
      return 'wheel';
    case 'key':
      // Whoever holds one of these down does nothing yet.
      return input.type === 'down' && !MODIFIERS.has(input.key) ? 'key' : null;
    case 'control':
      return input.value === null ? null : 'key';
    case 'focus':
    case 'copy-picture':
      return null;
    case 'composition':
    case 'text':
    case 'paste':
      return 'key';
  }
}
