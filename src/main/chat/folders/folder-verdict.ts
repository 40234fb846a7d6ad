import { ABSENT_VALUE, type ConfigMismatch } from '../../engine/configuration/config-mismatch.ts';

type FolderVerdict =
  | { readonly kind: 'clear' }
  | { readonly kind: 'blocked'; readonly reasons: readonly string[] }
  /** `state` names the rules that the person would agree to: other rules are another state. */
  | { readonly kind: 'consent'; readonly weakenings: readonly string[]; readonly state: string };

/**
 * Whether a chat may work in a folder that changes how the agent works. In a chat's own folder every change is the agent's
 * work, and nobody is asked to agree to it.
 */
export function folderVerdict(
  mismatches: readonly ConfigMismatch[],
  { ownFolder }: { readonly ownFolder: boolean },
): FolderVerdict {
  if (mismatches.length === 0) return { kind: 'clear' };
  const blocking = mismatches.filter((mismatch) => ownFolder || weakeningOf(mismatch) === null);
  if (blocking.length > 0) return { kind: 'blocked', reasons: blocking.map(blockedReason) };
  return {
    kind: 'consent',
    weakenings: mismatches.flatMap((mismatch) => weakeningOf(mismatch) ?? []),
    state: mismatches
      .map(({ key, actual }) => `${key}=${actual}`)
      .sort()
      .join('\n'),
  };
}

/** Words for a changed setting, by its key; the first key that fits counts. */
type Wording = readonly (readonly [key: RegExp, words: (mismatch: ConfigMismatch) => string])[];

/** What a person may agree to in a folder of their own. */
const WEAKENINGS: Wording = [
  [/^permission\./, permissionWeakening],
  [/^share$/, () => 'тред может уехать в облако opencode'],
  [
    /baseURL$/,
    ({ actual }) =>
      `ответы пойдут не на адрес вашего сервера — ${actual === ABSENT_VALUE ? 'адрес не назван' : actual}`,
  ],
  [/^instructions$/, () => 'папка подаёт ассистенту свои указания'],
  [/^skills$/, ({ actual }) => `папка добавляет свои навыки — ${actual}`],
  [/^agent$/, ({ actual }) => `папка добавляет своих агентов со своими правилами — ${actual}`],
];

/** Why nobody works in a folder that changes this. */
const BLOCKED: Wording = [
  [/^permission\./, ({ key, actual }) => `ассистент переписал собственные ограничения — ${key}: ${actual}`],
  [/^share$/, () => 'чат уводится в чужое облако'],
  [/^skills/, ({ actual }) => `в чат добавлены свои навыки — ${actual}`],
  [/^instructions$/, ({ actual }) => `в чат подложены свои указания — ${actual}`],
  [/^plugin$/, ({ actual }) => `в чат подложен свой код для ассистента — ${actual}`],
  [/^rules$/, ({ actual }) => `в чат подложен свой файл правил — ${actual}`],
  [/^mcp$/, ({ actual }) => `в чат подключены свои программы — ${actual}`],
  [/\.enabled$/, () => 'в этом чате у ассистента отняли его инструменты'],
  [/^mcp/, () => 'в чате подменён адрес, по которому ассистент берёт инструменты'],
  [/^experimental$/, ({ actual }) => `в чат добавлены свои перехватчики — ${actual}`],
  [/^command$/, ({ actual }) => `в чат добавлены свои команды — ${actual}`],
  [/^mode$/, ({ actual }) => `в чате заданы свои режимы работы — ${actual}`],
  [/^agent\./, () => 'в чате подменены указания или права ассистента'],
  [/^default_agent$/, ({ actual }) => `в чате ассистент подменён другим — ${actual}`],
  [/^(engine|config)$/, ({ actual }) => `проверить чат не удалось — ассистент ответил «${actual}»`],
];

/** What the person would agree to; null where nobody can. */
const weakeningOf = (mismatch: ConfigMismatch) => wordsFor(mismatch, WEAKENINGS);

const blockedReason = (mismatch: ConfigMismatch) =>
  wordsFor(mismatch, BLOCKED) ?? `изменено то, на что нельзя согласиться вслепую (${mismatch.key}: ${mismatch.actual})`;

function wordsFor(mismatch: ConfigMismatch, wording: Wording): string | null {
  const [, words] = wording.find(([key]) => key.test(mismatch.key)) ?? [];
  return words ? words(mismatch) : null;
}

function permissionWeakening({ key, expected, actual }: ConfigMismatch): string {
  const permission = key.slice('permission.'.length);
  const name = permission === 'bash' ? 'выполнение команд' : permission;
  const [ours, theirs] = [freedom(expected), freedom(actual)];
  if (theirs < ours) return `${name} в этой папке будет запрещено, даже когда вы этого не хотите`;
  if (theirs === ours) return `${name} в этой папке работает по правилам папки`;
  return ours === FREEDOM.deny && theirs === FREEDOM.allow
    ? `папка включает ${name} — у нас оно выключено, и спрашивать ассистент не будет`
    : `${name} в этой папке не будет спрашивать подтверждения`;
}

const FREEDOM = { deny: 0, ask: 1, allow: 2 };

/** Whatever isn't one of these words, such as a table of patterns, counts as asking. */
function freedom(value: string): number {
  const word = value.replaceAll('"', '');
  return word === 'deny' || word === 'allow' ? FREEDOM[word] : FREEDOM.ask;
}
