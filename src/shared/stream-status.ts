import { asJsonObject } from '../contract/json-object.ts';

/** Providers name the same troubles in many ways; the first that fits counts. */
const STATUS_BY_WORD: readonly (readonly [word: RegExp, status: number])[] = [
  [/insufficient.?(?:quota|balance|funds)|billing|payment/i, 402],
  [/rate.?limit|too.?many.?requests|resource.?exhausted/i, 429],
  [/overloaded|unavailable/i, 503],
  [/time.?out/i, 504],
  [/server.?error|upstream|api.?error/i, 500],
  [/api.?key|authentication|unauthorized/i, 401],
  [/permission|content.?(?:filter|policy)/i, 403],
  [/not.?found/i, 404],
  [/(?:invalid|bad).?request/i, 400],
];

/**
 * The status of an error that came within a streamed answer: the answer's own was 200 by then. It is told by a number or
 * by a word, beside the error or in it.
 */
export function streamStatus(told: unknown): number | null {
  const { code, type, error } = asJsonObject(told);
  const inner = asJsonObject(error);
  for (const number of [code, inner.code]) if (typeof number === 'number') return number;
  for (const name of [code, inner.code, inner.type, type, error]) {
    const status = statusOfWord(name);
    if (status !== null) return status;
  }
  return null;
}

function statusOfWord(name: unknown): number | null {
  // A sentence may speak of anything.
  if (typeof name !== 'string' || /\s/.test(name)) return null;
  if (/^[45]\d\d$/.test(name)) return Number(name);
  return STATUS_BY_WORD.find(([word]) => word.test(name))?.[1] ?? null;
}
