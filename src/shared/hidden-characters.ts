/** What can't be seen and may still count: all but tabs, line ends and the sign that colours the emoji before it. */
const HIDDEN =
  /(?<!\p{Extended_Pictographic})\uFE0F|(?!\uFE0F|[\t\n])[\p{Cc}\p{Cf}\p{Cs}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}]/gu;

export const hasHiddenCharacters = (text: string) => text.search(HIDDEN) >= 0;

export const withoutHiddenCharacters = (text: string) => text.replace(HIDDEN, '');

const written = (sign: string) => `[U+${sign.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}]`;

/** «[U+200B]» in the place of each. */
export const withVisibleHiddenCharacters = (text: string) => text.replace(HIDDEN, written);

/** In a name line ends and tabs deceive, too; what holds an emoji together is part of it: a flag, a keycap, a family. */
const EMOJI_OR_HIDDEN =
  /(\u{1F3F4}[\u{E0061}-\u{E007A}]{5}\u{E007F}|[\d#*]\uFE0F\u20E3|(?<=\p{Extended_Pictographic})\uFE0F|(?<=\p{Extended_Pictographic}[\uFE0F\p{Emoji_Modifier}]?)\u200D(?=\p{Extended_Pictographic}))|[\p{Cc}\p{Cf}\p{Cs}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}]/gu;

/** The name or path of a file as the person is shown it: with nothing in it that hides or turns round the rest. */
export const shownName = (name: string) =>
  name.replace(EMOJI_OR_HIDDEN, (sign, emoji: string | undefined) => emoji ?? written(sign));

/** A text that may hold names of files: in it only what turns them round is written out. */
export const withVisibleTurns = (text: string) => text.replace(/[\u202A-\u202E\u2066-\u2069]/g, written);
