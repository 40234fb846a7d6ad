import type { Protocol } from 'devtools-protocol';
import type { FrameProcess } from '../../chromium/frame-processes.ts';
import type { WebInput } from '../../messages/web-view.ts';
import turns from '../../page/web/hear-taken-turns.ts?script';
import { heldKeys } from './input-events.ts';

type WheelInput = Extract<WebInput, { kind: 'wheel' }>;

/** A notch of a wheel is longer, and the steps of a touchpad are shorter. */
const NOTCH = 40;
const STEP_MS = 16;
/** Of what is left, at each step: a notch takes some 150 ms. */
const PART = 0.3;

const BINDING = 'tellTakenTurn';
/** The site must not find the way by which this tells. */
const SOURCE = `{
  const tell = globalThis.${BINDING};
  delete globalThis.${BINDING};
  if (tell) ${turns}.hearTakenTurns(() => tell(''));
}`;

interface Wheel {
  enter(process: FrameProcess): void;
  turn(input: WheelInput): void;
  stop(): void;
}

interface WheelNeeds {
  /** Settles when the page has had it. */
  readonly send: (event: Protocol.Input.DispatchMouseEventRequest) => Promise<unknown>;
  readonly overNumber: () => boolean;
}

/**
 * Headless Chromium jumps by a whole notch at once: here it is passed on in parts. Where a notch is a step and not a way,
 * as in maps and numbers, it stays whole.
 */
export function createWheel({ send, overNumber }: WheelNeeds): Wheel {
  /** How many turns sites have kept for themselves. */
  let taken = 0;
  let takesLast = false;
  let latest: WheelInput | null = null;
  let leftX = 0;
  let leftY = 0;
  let timer: NodeJS.Timeout | undefined;
  /** Only then is it known whether the site takes the rest. */
  let isFirstHeard = true;

  const roll = (input: WheelInput, deltaX: number, deltaY: number) => {
    const { x, y } = input;
    const before = taken;
    const answer = send({ type: 'mouseWheel', ...{ x, y, deltaX, deltaY }, modifiers: heldKeys(input) });
    const look = () => {
      isFirstHeard = true;
      if (taken === before) takesLast = false;
    };
    answer.then(look, look);
  };
  const stop = () => {
    clearInterval(timer);
    timer = undefined;
    leftX = 0;
    leftY = 0;
    isFirstHeard = true;
  };
  const step = () => {
    if (!isFirstHeard) return;
    const x = partOf(leftX);
    const y = partOf(leftY);
    leftX -= x;
    leftY -= y;
    if (latest) roll(latest, x, y);
    if (leftX === 0 && leftY === 0) stop();
  };

  const take = () => {
    taken += 1;
    takesLast = true;
    const [x, y] = [leftX, leftY];
    stop();
    if (latest && (x !== 0 || y !== 0)) roll(latest, x, y);
  };

  return {
    enter({ session }) {
      session.on('Runtime.bindingCalled', ({ name }) => {
        if (name === BINDING) take();
      });
      void Promise.all([
        session.send('Runtime.addBinding', { name: BINDING }),
        session.send('Page.addScriptToEvaluateOnNewDocument', { source: SOURCE, runImmediately: true }),
      ]).catch(() => {}); // The frame has gone before its first script.
    },
    turn(input) {
      const { deltaX, deltaY } = input;
      if (input.control || takesLast || overNumber()) {
        stop();
        roll(input, deltaX, deltaY);
        return;
      }
      // What turns back must not wait for what is left of the way forth.
      if (leftX * deltaX < 0 || leftY * deltaY < 0) stop();
      latest = input;
      if (!timer && Math.abs(deltaX) < NOTCH && Math.abs(deltaY) < NOTCH) {
        roll(input, deltaX, deltaY);
        return;
      }
      leftX += deltaX;
      leftY += deltaY;
      if (timer) return;
      timer = setInterval(step, STEP_MS);
      step();
      isFirstHeard = false;
    },
    stop,
  };
}

function partOf(left: number): number {
  return Math.abs(left) < 4 ? left : Math.round(left * PART);
}
