import type { Protocol } from 'devtools-protocol';
import type { WebInput } from '../../messages/web-view.ts';
import { heldKeys } from './input-events.ts';

type WheelInput = Extract<WebInput, { kind: 'wheel' }>;

/** A notch of a wheel is longer, and the steps of a touchpad are shorter. */
const NOTCH = 40;
const STEP_MS = 16;
/** Of what is left, at each step: a notch takes some 150 ms. */
const PART = 0.3;

interface Wheel {
  turn(input: WheelInput): void;
  stop(): void;
}

/** Headless Chromium jumps by a whole notch at once: here it is passed on in parts. */
export function createWheel(send: (event: Protocol.Input.DispatchMouseEventRequest) => void): Wheel {
  let latest: WheelInput | null = null;
  let leftX = 0;
  let leftY = 0;
  let timer: NodeJS.Timeout | undefined;

  const roll = (input: WheelInput, deltaX: number, deltaY: number) => {
    const { x, y } = input;
    send({ type: 'mouseWheel', ...{ x, y, deltaX, deltaY }, modifiers: heldKeys(input) });
  };
  const stop = () => {
    clearInterval(timer);
    timer = undefined;
    leftX = 0;
    leftY = 0;
  };
  const step = () => {
    const x = partOf(leftX);
    const y = partOf(leftY);
    leftX -= x;
    leftY -= y;
    if (latest) roll(latest, x, y);
    if (leftX === 0 && leftY === 0) stop();
  };

  return {
    turn(input) {
      const { deltaX, deltaY } = input;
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
    },
    stop,
  };
}

function partOf(left: number): number {
  return Math.abs(left) < 4 ? left : Math.round(left * PART);
}
