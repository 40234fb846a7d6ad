/** For one thing, for two to four, and for the rest: навык, навыка, навыков. */
export type RussianForms = readonly [one: string, few: string, many: string];

const rules = new Intl.PluralRules('ru');

/** The form of a word that goes with a whole number of things. */
export function pluralRu(count: number, [one, few, many]: RussianForms): string {
  const category = rules.select(count);
  if (category === 'one') return one;
  return category === 'few' ? few : many;
}
