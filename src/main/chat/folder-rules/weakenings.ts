import { ABSENT_VALUE, type ConfigMismatch } from '../../engine/configuration/config-mismatch.ts';

type Weakening = (mismatch: ConfigMismatch) => string;

/** What a person may agree to in a folder of their own. */
const WEAKENINGS: readonly (readonly [key: RegExp, weakening: Weakening])[] = [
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

/** What the person would agree to; null where nobody can. */
export function weakeningOf(mismatch: ConfigMismatch): string | null {
  const [, weakening] = WEAKENINGS.find(([key]) => key.test(mismatch.key)) ?? [];
  return weakening ? weakening(mismatch) : null;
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
