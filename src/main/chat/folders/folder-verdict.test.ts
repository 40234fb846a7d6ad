/*
 * Pins down how changed settings become a verdict, together with the exact Russian words that a
 * person reads. Two tables send single mismatches through `verdictOn`, first for a chat's own
 * folder and then for a person's. The last two tests pass several mismatches to `folderVerdict` at
 * once, to show that one blocking key outweighs the others and that their order leaves the state
 * unchanged.
 */
import { expect, test } from 'vitest';
import { folderVerdict } from './folder-verdict.ts';

/**
 * Values are texts, and a JSON string keeps its quotes within them: `"allow"` reaches the person's
 * eyes with the quotes on.
 */
const verdictOn = (key: string, actual = '"x"', { expected = '"ask"', ownFolder = false } = {}) =>
  folderVerdict([{ key, expected, actual }], { ownFolder });

// Some rows guard the order and the bounds of the patterns. `mcp.orvanta.enabled` must meet
// `\.enabled$` before `^mcp`, and `skills.paths` fits because `^skills` has no end mark. Plain
// `agent` lacks the dot that `^agent\.` wants, so it falls through to the general sentence.
test.each([
  ['permission.bash', '"allow"', 'ассистент переписал собственные ограничения — permission.bash: "allow"'],
  ['share', '"auto"', 'чат уводится в чужое облако'],
  ['skills', 'own@/a', 'в чат добавлены свои навыки — own@/a'],
  ['skills.paths', '["/a"]', 'в чат добавлены свои навыки — ["/a"]'],
  ['instructions', '["a.md"]', 'в чат подложены свои указания — ["a.md"]'],
  ['plugin', '/a/plugin', 'в чат подложен свой код для ассистента — /a/plugin'],
  ['rules', '/a/AGENTS.md', 'в чат подложен свой файл правил — /a/AGENTS.md'],
  ['mcp', '["own"]', 'в чат подключены свои программы — ["own"]'],
  ['mcp.orvanta.enabled', 'false', 'в этом чате у ассистента отняли его инструменты'],
  ['mcp.orvanta.url', '"x"', 'в чате подменён адрес, по которому ассистент берёт инструменты'],
  ['experimental', '{}', 'в чат добавлены свои перехватчики — {}'],
  ['command', '{}', 'в чат добавлены свои команды — {}'],
  ['mode', '{}', 'в чате заданы свои режимы работы — {}'],
  ['agent.build', '["prompt"]', 'в чате подменены указания или права ассистента'],
  ['default_agent', '"own"', 'в чате ассистент подменён другим — "own"'],
  ['engine', '500', 'проверить чат не удалось — ассистент ответил «500»'],
  ['config', 'null', 'проверить чат не удалось — ассистент ответил «null»'],
  ['agent', '["own"]', 'изменено то, на что нельзя согласиться вслепую (agent: ["own"])'],
])('in a chat’s own folder %s blocks', (key, actual, reason) => {
  expect(verdictOn(key, actual, { ownFolder: true })).toEqual({ kind: 'blocked', reasons: [reason] });
});

const DIFFERS = 'в этой папке работает по правилам папки';
const SILENT = 'в этой папке не будет спрашивать подтверждения';

// Permissions are compared as numbers: deny 0, ask 1, allow 2, and any other text 1. So a table of
// patterns against `"deny"` is 1 over 0 and won't ask, against `"ask"` it is 1 and 1 and follows
// the folder's rules, and `undefined` against `"allow"` is 1 under 2 and is told as forbidden. For
// `baseURL`, `undefined` is put into words as an address that isn't named.
test.each([
  [
    'permission.bash',
    '"deny"',
    '"allow"',
    'папка включает выполнение команд — у нас оно выключено, и спрашивать ассистент не будет',
  ],
  ['permission.bash', '"ask"', '"allow"', `выполнение команд ${SILENT}`],
  ['permission.edit', '"deny"', '{"*":"allow"}', `edit ${SILENT}`],
  ['permission.edit', '"ask"', '{"*":"allow"}', `edit ${DIFFERS}`],
  ['permission.edit', '"allow"', 'undefined', 'edit в этой папке будет запрещено, даже когда вы этого не хотите'],
  ['share', '"disabled"', '"auto"', 'тред может уехать в облако opencode'],
  ['provider.orvanta.baseURL', '"a"', '"b"', 'ответы пойдут не на адрес вашего сервера — "b"'],
  ['provider.orvanta.baseURL', '"a"', 'undefined', 'ответы пойдут не на адрес вашего сервера — адрес не назван'],
  ['instructions', '[]', '["a.md"]', 'папка подаёт ассистенту свои указания'],
  ['skills', '[]', 'own@/a', 'папка добавляет свои навыки — own@/a'],
  ['agent', '[]', '["own"]', 'папка добавляет своих агентов со своими правилами — ["own"]'],
])('a person may agree to %s: %s becomes %s', (key, expected, actual, weakening) => {
  // The state holds the key and the folder's value. The expected value shapes the words but has no
  // part in the state.
  const state = `${key}=${actual}`;
  expect(verdictOn(key, actual, { expected })).toEqual({ kind: 'consent', weakenings: [weakening], state });
});

// `skills.paths` and `agent.build` are here because only the bare keys `skills` and `agent` can be
// agreed to.
test.each(['skills.paths', 'agent.build', 'mcp', 'plugin', 'default_agent', 'engine'])(
  'nobody can agree to %s, not even together with something else',
  (key) => {
    // The blocking key stands between two that could be agreed to, and the single reason shows
    // that those two aren't reported.
    const mismatches = ['permission.bash', key, 'share'].map((name) => ({ key: name, expected: '', actual: '' }));
    expect(folderVerdict(mismatches, { ownFolder: false })).toEqual({ kind: 'blocked', reasons: [expect.any(String)] });
  },
);

test('what was agreed to is told apart by every rule, in whatever order the engine names them', () => {
  const [bash, share] = [
    { key: 'permission.bash', expected: '"deny"', actual: '"ask"' },
    { key: 'share', expected: '"disabled"', actual: '"auto"' },
  ];
  // Entries are sorted before they are joined. Without that, the same rules in another order would
  // give another state, and a person who had agreed would be asked again.
  const state = 'permission.bash="ask"\nshare="auto"';
  expect(folderVerdict([share, bash], { ownFolder: false })).toMatchObject({ state });
  expect(folderVerdict([bash, share], { ownFolder: false })).toMatchObject({ state });
  expect(folderVerdict([], { ownFolder: true })).toEqual({ kind: 'clear' });
});
