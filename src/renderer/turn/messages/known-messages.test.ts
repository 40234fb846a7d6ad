/*
 * Checks that messages read anew are matched with those already shown, by id or else by order, and
 * that a new message finds the question whose place it takes. Both tables write a chat as one
 * short line, which `historyOf` turns into the engine's side and `shownAs` into the side shown
 * here.
 */
import { expect, test } from 'vitest';
import { MESSAGE_ID_MARK, NOTE_KIND_MARK } from '../../../shared/message-marks.ts';
import { historyToThreadMessages } from './history-to-messages.ts';
import { type KnownMessage, questionInPlace, withKnownIds } from './known-messages.ts';

/** `2=b` is the engine's second question, which was typed as `b`; without a mark it is `2`, and `2~` is a note. */
const historyOf = (line: string) =>
  historyToThreadMessages(
    line.split(' ').flatMap((name) => {
      const [id = '', typed] = name.split(/[=~]/);
      // The `~` is tested first, because `2~` splits into `2` and an empty rest. A bare `2` has no
      // second piece and gets no metadata, so it carries no typed id.
      const metadata = name.endsWith('~') ? { [NOTE_KIND_MARK]: 'task' } : typed && { [MESSAGE_ID_MARK]: typed };
      return [
        { info: { id, role: 'user' }, parts: [{ type: 'text', text: 'Да', metadata }] },
        {
          info: { id: `answer ${id}`, role: 'assistant', time: { created: 1, completed: 2 } },
          parts: [{ type: 'text', text: 'Хорошо' }],
        },
      ];
    }),
  );

/** Questions with their answers: `b` was written here, `2` read from the history, `b!` got nowhere. */
const shownAs = (line: string): readonly KnownMessage[] =>
  line.split(' ').flatMap((name): KnownMessage[] => {
    const id = name.replace('!', '');
    // Names with a digit get an `engineId`. The others can be matched by order too, unless they
    // are undelivered.
    const question = { id, ...(/\d/.test(id) && { engineId: id }), ...(name.endsWith('!') && { undelivered: true }) };
    return [{ ...question, role: 'user' } as KnownMessage, { id: `below ${id}`, role: 'assistant' }];
  });

// After the title come the history, the shown chat, whether the history is only its end, and the
// expected question ids. For `3 4` against `a b c` the matching runs backwards: 4 takes `c` and 3
// takes `b`.
test.each([
  ['typed here and named so by the engine', '1=a 2=b', 'a b', false, 'a b'],
  ['one that is missing here', '1=a 2~ 3=b', 'a b', false, 'a 2 b'],
  ['one that got nowhere', '1=a 2=c', 'a b! c', false, 'a c'],
  ['one that got there although nobody said so', '1=a 2=b', 'a b!', false, 'a b'],
  ['somebody else’s of the same words', '1=a 2=x 3=b', 'a b', false, 'a x b'],
  ['named by the engine alone', '1 2~ 3', 'a b', false, 'a 2 b'],
  ['files without a word between others', '1=a 2 3=c', 'a b c', false, 'a b c'],
  ['the end of a long chat', '3 4', 'a b c', true, 'b c'],
  ['read before, and since', '1 2 3=c', '1 2', false, '1 2 c'],
])('messages read anew are known again: %s', (_, history, shown, isEnd, ids) => {
  const known = withKnownIds(historyOf(history), shownAs(shown), isEnd);
  expect(known.flatMap(({ role, id }) => (role === 'user' ? [id] : [])).join(' ')).toBe(ids);
  const answers = known.flatMap(({ role, id = '' }) => (role === 'assistant' ? [id] : []));
  const shownIds = new Set(shownAs(shown).map(({ id }) => id));
  // An answer follows its question: `below a` where `a` was shown, otherwise its own id. In `a 2
  // b` the unknown 2 has place 1, so its engine id is read at index 2, past the first question and
  // its answer.
  expect(answers).toEqual(
    ids
      .split(' ')
      .map((id, place) => (shownIds.has(id) ? `below ${id}` : `answer ${historyOf(history)[2 * place]?.engineId}`)),
  );
});

// The last name is the message to be placed. For `a new` against `1=a 2~ 3=b`, `a` is found at 1,
// the note is skipped and 3 is the result.
test.each([
  ['the question itself', '1=a 2=b 3=c', 'a b', '2'],
  ['the variant that the engine has of an edited one', '1=a 2=b 3=c', 'a new', '2'],
  ['the first one', '1=a 2=b', 'new', '1'],
  ['a question past a note that is missing here', '1=a 2~ 3=b', 'a new', '3'],
  ['one behind a message that got nowhere', '1=a 2=b', 'a x! new', '2'],
  ['nothing behind the last one', '1=a', 'a new', undefined],
  ['one that the engine alone has named', '1 2 3', 'a new', '2'],
])('what a message takes the place of: %s', (_, history, messages, engineId) => {
  // `questionInPlace` takes the last element as the message to be placed, so the answer below it
  // has to go.
  const questions = shownAs(messages).slice(0, -1);
  expect(questionInPlace(historyOf(history), questions)?.engineId).toBe(engineId);
});
