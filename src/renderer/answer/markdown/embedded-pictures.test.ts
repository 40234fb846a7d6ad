import { expect, test } from 'vitest';
import { answerUrlTransform, liftEmbeddedPictures } from './embedded-pictures.ts';

const HEAD = 'data:image/png;base64,';
const picture = (length: number, letter = 'A') => HEAD + letter.repeat(length);
const LONG = picture(4096);

test('a long picture leaves the text for a token that leads back to it', () => {
  const source = `Вот ![график](${LONG}) и ![ещё](${LONG} "название") конец`;
  const { markdown, pictures } = liftEmbeddedPictures(source);
  const [first, second] = markdown.match(/embedded-picture[^) ]+/g) ?? [];
  expect(markdown).toBe(`Вот ![график](${first}) и ![ещё](${second} "название") конец`);
  expect(first?.replace('-0-', '-1-')).toBe(second);
  expect(pictures).toEqual([LONG, LONG]);
  expect(answerUrlTransform(second ?? '', pictures)).toBe(LONG);
});

test.each([
  ['a short one', `![a](${picture(4095)})`],
  ['a link', `[a](${LONG})`],
  ['a long name', `![${'a'.repeat(1001)}](${LONG})`],
  ['another kind', `![a](${LONG.replace('png', 'svg+xml')})`],
])('%s stays in the text', (_what, source) => {
  expect(liftEmbeddedPictures(source)).toEqual({ markdown: source, pictures: [] });
});

test('a picture that breaks off is closed and not shown, unless it is still arriving', () => {
  const source = `![a](${LONG}`;
  const broken = liftEmbeddedPictures(`${source}\nтекст`);
  expect(broken.markdown).toMatch(/^!\[a\]\(embedded-picture-0-[\da-z-]+\)\nтекст$/);
  expect(broken.pictures).toEqual([null]);
  expect(answerUrlTransform('embedded-picture-0-1-1', broken.pictures)).toBe('');
  const arriving = liftEmbeddedPictures(source, true);
  expect(arriving.markdown).toMatch(/^!\[a\]\(embedded-picture-0-[\da-z-]+$/);
  expect(arriving.pictures).toEqual([LONG]);
});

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
