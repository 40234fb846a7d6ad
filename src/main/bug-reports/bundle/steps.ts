/** Something slow that can be had at once, or without holding up the process. */
export interface Step<Value> {
  now(): Value;
  later(): Promise<Value>;
}

/** Work that is written once and run either way: at once in a failing program, in pieces while the window is in use. */
export type Steps<Value> = Generator<Step<unknown>, Value, unknown>;

export function* take<Value>(step: Step<Value>): Steps<Value> {
  return (yield step) as Value;
}

export function runAtOnce<Value>(steps: Steps<Value>): Value {
  let turn = steps.next();
  while (!turn.done) {
    let value: unknown;
    try {
      value = turn.value.now();
    } catch (error) {
      turn = steps.throw(error);
      continue;
    }
    turn = steps.next(value);
  }
  return turn.value;
}

export async function runInPieces<Value>(steps: Steps<Value>): Promise<Value> {
  let turn = steps.next();
  while (!turn.done) {
    let value: unknown;
    try {
      value = await turn.value.later();
    } catch (error) {
      turn = steps.throw(error);
      continue;
    }
    turn = steps.next(value);
  }
  return turn.value;
}
