import type { ProvisionedSkill } from '../../shared/skill-row.ts';
import type { FieldEdit } from '../kit/edit-field.ts';

/** A skill that a message can name: the engine has it. */
export interface ComposerSkill extends ProvisionedSkill {
  readonly folder?: { readonly id: string; readonly name: string } | null;
  /** Whose it is, such as «личный». */
  readonly area?: string | null;
}

type SkillTextPiece =
  | { readonly kind: 'text'; readonly value: string; readonly end: number }
  | { readonly kind: 'skill'; readonly value: string; readonly end: number; readonly name: string };

const MARK = '/';
const MAY_PRECEDE = /[\s([{"«]/;
/** What goes on with a name; letters of other alphabets don't. */
const GOES_ON = /[A-Za-z0-9_-]/;

/** The whole text, piece by piece. */
export function splitSkillText(text: string, known: readonly string[]): readonly SkillTextPiece[] {
  const pieces: SkillTextPiece[] = [];
  let plainFrom = 0;
  const endPlain = (end: number) => {
    if (end > plainFrom) pieces.push({ kind: 'text', value: text.slice(plainFrom, end), end });
  };
  for (let at = text.indexOf(MARK); at !== -1; at = text.indexOf(MARK, Math.max(at + 1, plainFrom))) {
    const name = nameAt(text, at, known);
    if (name === null) continue;
    endPlain(at);
    plainFrom = at + MARK.length + name.length;
    pieces.push({ kind: 'skill', value: MARK + name, end: plainFrom, name });
  }
  endPlain(text.length);
  return pieces;
}

/** The known name that is mentioned where this "/" stands. */
function nameAt(text: string, at: number, known: readonly string[]): string | null {
  if (at > 0 && !MAY_PRECEDE.test(text.charAt(at - 1))) return null;
  let longest: string | null = null;
  for (const name of known) {
    const end = at + MARK.length + name.length;
    const fits = text.startsWith(name, at + MARK.length) && !GOES_ON.test(text.charAt(end));
    if (fits && name.length > (longest?.length ?? 0)) longest = name;
  }
  return longest;
}

/** Each mentioned name once, in the order in which they are first mentioned. */
export function skillTokensIn(text: string, known: readonly string[]): readonly string[] {
  return [...new Set(splitSkillText(text, known).flatMap((piece) => (piece.kind === 'skill' ? [piece.name] : [])))];
}

export function insertSkillToken(text: string, caret: number, name: string): FieldEdit {
  const at = Math.min(Math.max(caret, 0), text.length);
  const before = text.slice(0, at);
  const after = text.slice(at);
  const inserted = `${/\S$/.test(before) ? ' ' : ''}${MARK}${name}${/^\s/.test(after) ? '' : ' '}`;
  return { text: before + inserted + after, caret: at + inserted.length };
}

/** Erases the mention that ends at the caret, with the space that may follow it. */
export function removeSkillTokenBefore(text: string, caret: number, known: readonly string[]): FieldEdit | null {
  if (caret <= 0 || caret > text.length) return null;
  const end = text.charAt(caret - 1) === ' ' ? caret - 1 : caret;
  const last = splitSkillText(text.slice(0, end), known).at(-1);
  if (last?.kind !== 'skill') return null;
  const start = end - last.value.length;
  return { text: text.slice(0, start) + text.slice(caret), caret: start };
}

/** A selection that neither begins nor ends inside a mention. */
export function selectionAroundSkills(
  text: string,
  from: number,
  to: number,
  known: readonly string[],
): { readonly start: number; readonly end: number } {
  const around = (position: number) =>
    splitSkillText(text, known).find(
      ({ kind, value, end }) => kind === 'skill' && position > end - value.length && position < end,
    );
  const first = around(from);
  if (from === to) return { start: first?.end ?? from, end: first?.end ?? to };
  return { start: first ? first.end - first.value.length : from, end: around(to)?.end ?? to };
}

const ONE = 'Используй навык';
const MANY = 'Используй навыки';
const DIRECTIVE = /^(Используй навыки?) («[^»]+»(?:, «[^»]+»)*(?: и «[^»]+»)?)\.$/u;

/** Tells the model which skills the person asks for, in a text of its own ahead of the person's. */
export function buildSkillDirective(names: readonly string[]): string | null {
  const quoted = [...new Set(names)].map((name) => `«${name}»`);
  const last = quoted.pop();
  if (last === undefined) return null;
  return quoted.length === 0 ? `${ONE} ${last}.` : `${MANY} ${quoted.join(', ')} и ${last}.`;
}

/** The names, when the text is nothing but a directive. */
export function parseSkillDirective(text: string): readonly string[] | null {
  const [, words, quoted = ''] = DIRECTIVE.exec(text.trim()) ?? [];
  const names = [...quoted.matchAll(/«([^»]+)»/gu)].map(([, name = '']) => name);
  return names.length > 0 && (words === MANY) === names.length > 1 ? names : null;
}
