import { TRANSCRIPT_MATCH_END, TRANSCRIPT_MATCH_START } from '../../../contract/transcript-snippet.ts';

const FOUND = `${TRANSCRIPT_MATCH_START}${TRANSCRIPT_MATCH_END}`;
const LETTER = `[\\p{L}\\p{N}${FOUND}]`;
const PAUSE = '\n\n';

/** In this order. An excerpt may begin and end within any of them. */
const SOURCE: readonly (readonly [RegExp, string])[] = [
  // The letters of a picture, the rest of an address at the beginning, links and pictures.
  [new RegExp(`(?:data:[\\w/+.-]*;base64,)?[A-Za-z0-9+/=${FOUND}]{60,}`, 'g'), ''],
  [new RegExp(`^…(?:[\\w.~?&%#:;,+/=${FOUND}-]*[/=.;][\\w.~?&%#:;,+/=${FOUND}-]*)?\\)`), '…'],
  [/!?\[([^\][]*)\]\([^()\s…]*(?:\s+"[^"]*")?(?:\)|(?=…?$))/g, '$1'],
  [/\]\([^()\s…]*\)?|!?\[(?=[^\]]*$)/g, ''],
  // What the chat draws from it says nothing here, unless something was found in it.
  [new RegExp(`\`\`\`mermaid[^\`${FOUND}]*(?:\`\`\`|$)`, 'g'), PAUSE],
  [new RegExp(`\\$\\$[^$${FOUND}]*(?:\\$\\$|$)`, 'g'), PAUSE],
  [/(?<![\w$])\$(?=[^\s$])([^$\n]*[^\s$])\$(?![\w$])/g, '$1'],
  [/(?<=\d)\\,(?=\d)/g, ' '],
  [/(?<=\d)\{,\}(?=\d)/g, ','],
  [/\[\^[^\]\s]+\]:?|<\/?[a-z][^<>]*>|^[ \t]*(?:```|~~~).*$/gim, ' '],
  // Rows and cells, headings, points of a list and quotations each have a place of their own.
  [/^(?=.*(?:\||-{3}))[ \t…]*[|:-][ \t:|…-]*$/gm, PAUSE],
  [/(?<=^|\s|…)\|(?=\s|…|$)|\|[ \t…]*$/gm, PAUSE],
  [/^[ \t]*(?:(?:[-*+>]|#{1,6})[ \t]+)+/gm, PAUSE],
  // A mark that belongs to its word stays: 2*3*4, snake_case.
  [new RegExp(`(?<!${LETTER}|\\*)\\*{1,3}(?=["«(]?${LETTER})`, 'gu'), ''],
  [new RegExp(`(?<=${LETTER}[.,:;!?%)»"…]*)\\*{1,3}(?!${LETTER}|\\*)`, 'gu'), ''],
  [/`+|~~/g, ''],
  [/\\([!-/:-@[-`{-~])/g, '$1'],
];

/** An excerpt in the words that the chat shows, what was found still marked: the server sends their Markdown. */
export function readableSnippet(snippet: string): string {
  const text = SOURCE.reduce((rest, [source, shown]) => rest.replace(source, shown), snippet);
  const places = text.split(/\n\s*\n/).map((place) => place.replace(/\s+/g, ' ').trim());
  return places
    .filter((place) => place !== '')
    .reduce((told, place) => `${told}${/[.,:;!?…]$/.test(told) ? ' ' : ' · '}${place}`, '')
    .replace(/^ · /, '');
}
