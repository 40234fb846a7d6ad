/** The form of every answer that can fail for an expected reason. */
export type Result<Value, Reason extends string = string> = Success<Value> | Refusal<Reason>;

export interface Success<Value> {
  readonly ok: true;
  readonly value: Value;
}

/** The reason is a Russian sentence for the person, or a code that the interface has a sentence for. */
export interface Refusal<Reason extends string = string> {
  readonly ok: false;
  readonly reason: Reason;
}

export function success<Value>(value: Value): Success<Value> {
  return { ok: true, value };
}

export function refusal<Reason extends string>(reason: Reason): Refusal<Reason> {
  return { ok: false, reason };
}
