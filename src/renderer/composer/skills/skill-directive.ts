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
