import type { WebInput } from '../../../platform/messages/web-view.ts';

export interface InputSender {
  /** Moves wait for the next frame, and only the latest counts; everything else leaves at once, behind them. */
  add(input: WebInput): void;
  /** What comes meanwhile waits for it. */
  addLater(input: Promise<WebInput | null>): void;
}

export function createInputSender(send: (inputs: readonly WebInput[]) => Promise<unknown>): InputSender {
  let waiting: WebInput[] = [];
  let frame = 0;
  let held = false;

  const hold = (until: Promise<unknown>) => {
    held = true;
    const release = () => {
      held = false;
      leave();
    };
    until.then(release, release);
  };
  const leave = () => {
    cancelAnimationFrame(frame);
    frame = 0;
    if (held || waiting.length === 0) return;
    const inputs = waiting;
    waiting = [];
    const sent = send(inputs);
    // A long message travels in pieces, and a shorter one behind it could overtake it.
    if (inputs.some(({ kind }) => kind === 'paste')) hold(sent);
    else sent.catch(() => {});
  };

  return {
    add(input) {
      const isMove = isPassing(input);
      const last = waiting.at(-1);
      if (last && isMove && isPassing(last) && last.kind === input.kind) waiting.pop();
      waiting.push(input);
      if (!isMove && input.kind !== 'wheel') leave();
      else if (frame === 0) frame = requestAnimationFrame(leave);
    },
    addLater(input) {
      hold(
        input.then((ready) => {
          if (ready) waiting.unshift(ready);
        }),
      );
    },
  };
}

function isPassing(input: WebInput): boolean {
  return (input.kind === 'pointer' && input.type === 'move') || (input.kind === 'files' && input.type === 'over');
}
