const HALF_A_CHARACTER = /[\uD800-\uDBFF]$/;

/** The beginning of a text that is too long; no character is cut in two. */
export function cutText(text: string, maxLength: number): string {
  return text.slice(0, maxLength).replace(HALF_A_CHARACTER, '');
}
