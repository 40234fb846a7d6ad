/*
 * Checks that long base64 pictures give way to short tokens in an answer's Markdown and that each
 * token leads back to its picture. Lifting is tried on a whole text and on one that arrives in
 * pieces, and both must end up equal. The later tests take the two steps after lifting: closing a
 * picture that broke off, and choosing the address it may be drawn from.
 */
import { expect, test } from 'vitest';
import {
  answerUrlTransform,
  closeBrokenPictures,
  createPictureLifter,
  liftEmbeddedPictures,
  putPicturesBack,
} from './embedded-pictures.ts';

const HEAD = 'data:image/png;base64,';
const picture = (length: number, letter = 'A') => HEAD + letter.repeat(length);
/**
 * The body alone counts towards the limit, not `HEAD`: 4096 letters are the fewest that are
 * lifted.
 */
const LONG = picture(4096);

test('a long picture leaves the text for a token that leads back to it', () => {
  const source = `Вот ![график](${LONG}) и ![ещё](${LONG} "название") конец`;
  const { markdown, pictures } = liftEmbeddedPictures(source);
  const [first, second] = markdown.match(/embedded-picture[^) ]+/g) ?? [];
  expect(markdown).toBe(`Вот ![график](${first}) и ![ещё](${second} "название") конец`);
  // A token holds index, length and hash, so the same picture taken twice differs in its index
  // alone.
  expect(first?.replace('-0-', '-1-')).toBe(second);
  expect(pictures).toEqual([LONG, LONG]);
  expect(answerUrlTransform(second ?? '', pictures)).toBe(LONG);
  expect(putPicturesBack(markdown, pictures)).toBe(source);
});

test('a text that comes in pieces ends up as the whole one does, wherever it is cut', () => {
  // The second picture has no bracket after it: the line break ends its body. The third is too
  // short to lift and must not hide the fourth, which follows on the same line.
  const source = `Итог\n![a](${LONG}==) и ![b](${picture(5000, 'B')}\nтекст\n![c](${picture(9)})![d](${LONG})`;
  const whole = liftEmbeddedPictures(source);
  expect(whole.pictures.map(({ length }) => length)).toEqual([LONG.length + 2, HEAD.length + 5000, LONG.length]);
  for (const step of [7, 64, 999, 4100]) {
    const lifter = createPictureLifter();
    for (let at = 0; at < source.length; at += step) {
      lifter.add(source.slice(at, at + step));
      // A body stays in the text until it reaches 4096 letters, then a token stands for it even
      // while it still arrives.
      expect(lifter.lifted().markdown.length).toBeLessThan(4400);
    }
    expect(lifter.lifted()).toEqual(whole);
  }
});

// Each bar marks a cut between two words. The lifter looks for the marker only when a comma comes,
// so it must have kept the end of the words before.
test.each([
  ';|base64,',
  ';b|ase64,',
  ';ba|se64,',
  ';bas|e64,',
  ';base|64,',
  ';base6|4,',
  ';base64|,',
  ';|b|a|s|e|6|4|,',
])('a picture is noticed whose head comes in several words: %s', (head) => {
  const lifter = createPictureLifter();
  for (const word of `![a](${LONG})`.replace(';base64,', head).split('|')) lifter.add(word);
  expect(lifter.lifted().pictures).toEqual([LONG]);
});

// Each case misses one condition: 4095 letters are one too few, a link lacks the `!`, and 1001
// letters of name push the `![` out of the stretch searched.
test.each([
  ['a short one', `![a](${picture(4095)})`],
  ['a link', `[a](${LONG})`],
  ['a long name', `![${'a'.repeat(1001)}](${LONG})`],
  ['another kind', `![a](${LONG.replace('png', 'svg+xml')})`],
])('%s stays in the text', (_what, source) => {
  expect(liftEmbeddedPictures(source)).toEqual({ markdown: source, pictures: [] });
});

// `null` stands for a source that must come back unchanged.
test.each([
  [`![a](${picture(8)}\nтекст`, '![a](data:)\nтекст'],
  ['![a](embedded-picture-0-1-1 и', '![a](data:) и'],
  [`![a](${picture(8)} 'b') и`, null],
  [`[a](${picture(8)} и`, null],
])('a picture that breaks off is closed there: %j', (source, closed) => {
  expect(closeBrokenPictures(source, false)).toBe(closed ?? source);
});

// While the answer runs, the end of the text counts as a possible end of the picture, even within
// an open title.
test.each(['', ' "назва', " 'название'"])('a picture may still arrive after %j', (end) => {
  const source = `![a](embedded-picture-0-0-0${end}`;
  expect(closeBrokenPictures(source, true)).toBe(source);
  expect(closeBrokenPictures(source, false)).toBe(`![a](data:)${end}`);
});

// A data address needs a body of base64 and nothing after it, so a bare `HEAD` or a quote behind
// the letters gives an empty one. Index 3 has no picture in a list of one.
test.each([
  [picture(8), picture(8)],
  [`${picture(7)}=`, `${picture(7)}=`],
  ['https://example.org/a.png', 'https://example.org/a.png'],
  [HEAD, ''],
  [`${picture(4)}"onerror=`, ''],
  ['data:image/svg+xml;base64,AAAA', ''],
  ['data:text/html,<script>', ''],
  ['file:///etc/passwd', ''],
  ['javascript:alert(1)', ''],
  ['embedded-picture-3-1-1', ''],
])('the source %j becomes %j', (url, shown) => {
  expect(answerUrlTransform(url, [LONG])).toBe(shown);
});
