/*
 * Checks what createChatText finds in given HTML and where a match begins and ends, without a chat
 * or a bar around it.
 */
import { expect, test } from 'vitest';
import { liveRange } from './current-match.ts';
import { createChatText } from './find-matches.ts';

function found(text: string, query: string): string[] {
  const feed = document.createElement('div');
  // The query also stands in a paragraph outside the text root, where finding it would add a match
  // too many.
  feed.innerHTML = `<p>${query}</p><div data-find-text>${text}</div>`;
  return createChatText(feed)
    .findMatches(query)
    .map(({ range }) => String(liveRange(range)));
}

test.each([
  ['aaaa', 'aa', ['aa', 'aa']],
  ['aaa', 'aa', ['aa']],
  ['Отчёт, ОТЧЁТ и отчет', 'отчЁт', ['Отчёт', 'ОТЧЁТ']],
  ['İİ в Стамбуле', 'стам', ['Стам']],
  ['один\nдва, один\u00a0два', 'один два', ['один\nдва', 'один\u00a0два']],
  ['<p>один </p><p>два</p>один <br>два<table><td>один <td>два</table>', 'один два', []],
  ['<p>сло<b>во</b> и <a>слово</a></p>', 'слово', ['слово', 'слово']],
  ['<p>сло<svg><text>о</text></svg>во<button>о</button></p><i data-find-skip>о</i>', 'о', ['о', 'о']],
  ['<pre><code><span>let a;\nlet b;\n</span></code></pre>', 'a; let', []],
  ['один', '', []],
])('in %j, %j is found as %j', (text, query, matches) => {
  expect(found(text, query)).toEqual(matches);
});

test('a match begins and ends in the pieces of text that hold its letters', () => {
  const feed = document.createElement('div');
  feed.innerHTML = '<p data-find-text>до<b>слово</b>после</p>';
  const [match] = createChatText(feed).findMatches('слово');
  const word = feed.querySelector('b')?.firstChild;
  // The run is дословопосле: the match takes places 2 to 7, and до fills the first 2, so within
  // слово it goes from 0 to 5.
  expect(match?.range).toMatchObject({ startContainer: word, startOffset: 0, endContainer: word, endOffset: 5 });
});
