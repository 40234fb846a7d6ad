const CYRILLIC = /\p{Script=Cyrillic}/u;
const SNAKE_CASE = /^[A-Za-z]{2,}(?:_[A-Za-z\d]+)+$/;
const TWO_WORDS = /(?<![\\A-Za-z])[A-Za-z]{3,}[\s,.;:!?]+[A-Za-z]{2,}/;

/** Whether what stands between two single dollars is a formula, and not two prices or a name. */
export function isTexBody(body: string): boolean {
  if (CYRILLIC.test(body.replace(/\{[^{}]*\}/g, ''))) return false;
  if (SNAKE_CASE.test(body)) return false;
  if (/^\d/.test(body)) return /[\\^=]/.test(body) || (/[A-Za-z]/.test(body) && isShortExpression(body));
  return /[\\^_={}]/.test(body) || /^\p{L}$/u.test(body) || isShortExpression(body);
}

/** Whether what follows a dollar that isn't closed yet reads like text, whatever may still come. */
export function isProse(rest: string): boolean {
  const outsideBraces = rest.replace(/\{[^{}]*(?:\}|$)/g, '');
  return CYRILLIC.test(outsideBraces) || TWO_WORDS.test(outsideBraces);
}

function isShortExpression(body: string): boolean {
  return /[-+*/<>]/.test(body) && !/[A-Za-z]{2}/.test(body) && /^[A-Za-z\d\-+*/<>().,\s]*$/.test(body);
}
