/** The folder's own rules change how the agent works there, and the person has not agreed to them yet. */
export interface FolderConsentRequest {
  readonly directory: string;
  readonly weakenings: readonly string[];
  /** Names the state of the rules that the consent is given for. */
  readonly state: string;
}

export interface ChatRefusal {
  readonly ok: false;
  readonly reason: string;
  readonly consent?: FolderConsentRequest;
}

/** Every chat operation answers with one: a failure is a reason to show, never an exception. */
export type ChatResult<Value> = { readonly ok: true; readonly value: Value } | ChatRefusal;

export function success<Value>(value: Value): { readonly ok: true; readonly value: Value } {
  return { ok: true, value };
}

export function refusal(reason: string): ChatRefusal {
  return { ok: false, reason };
}
