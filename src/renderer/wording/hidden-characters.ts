/** What can't be seen and may still count: all but tabs, line ends and the sign that colours the emoji before it. */
const HIDDEN =
  /(?<!\p{Extended_Pictographic})\uFE0F|(?!\uFE0F|[\t\n])[\p{Cc}\p{Cf}\p{Cs}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}]/gu;

export const hasHiddenCharacters = (text: string) => text.search(HIDDEN) >= 0;

/** «[U+200B]» in the place of each. */
export const withVisibleHiddenCharacters = (text: string) =>
  text.replace(HIDDEN, (sign) => `[U+${sign.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}]`);
