import { BROWSER_FILL, BROWSER_FORM, BROWSER_WATCH } from '../../../src/contract/tool-names.ts';
import { pageIn, tellPage } from './practice-answer.ts';
import type { Turn } from './read-turn.ts';
import type { Work } from './work-through.ts';

/** The press that sends something is the person's. */
const WAIT_FOR_PERSON = { tool: BROWSER_WATCH, args: { until: 'человек' } };
const HANDED_OVER = /^✓ передано человеку/m;
const FIRST_FOUND = /^## .*\n\[l\d+ ([^\]]+)\](.*)$/m;

/** Looks for something on the page that is open, as a shop or a library has a place for it. */
export function search(rest: string, { results }: Turn): Work {
  const query = rest.replace(/^\P{L}+/u, '').replace(/\P{L}+$/u, '');
  const fill = { tool: BROWSER_FILL, args: { values: { найти: query }, handoff: 'Найти' } };
  const [, name, more = ''] = FIRST_FOUND.exec(pageIn(results[1])) ?? [];
  return {
    moves: [{ says: `Ищу «${query}».`, ...fill }, ...untilPerson(results[0])],
    end: name ? `Первым нашлось: **${name}**${more}.` : tellPage(results),
  };
}

const untilPerson = (filled: Turn['results'][number] | undefined) =>
  !filled || HANDED_OVER.test(pageIn(filled)) ? [{ says: 'Последнее нажатие за вами.', ...WAIT_FOR_PERSON }] : [];

const FIELD = /\[(f\d+) (\w+)(?: «([^»]*)»)?(.*)\]$/gm;
/** By what a field is called. */
const EXAMPLES: readonly (readonly [called: RegExp, value: string])[] = [
  [/имя|фио/i, 'Анна Ветрова'],
  [/дата/i, '12.05.2027'],
  [/почта|email/i, 'anna@example.com'],
  [/телефон/i, '+7 900 000-00-00'],
  [/записка|комментарий|пожелания/i, 'Позвоните за час'],
];

/** With what the person says, such as "Имя: Анна, Город: Сосновка", or with examples. */
export function fillForm(rest: string, { results }: Turn): Work {
  const said = Array.from(rest.matchAll(/([^,;:\n]+):\s*([^,;\n]+)/g), ([, name = '', value = '']) => [
    name.trim(),
    value.trim(),
  ]);
  const form = pageIn(results[0]);
  const values = Object.fromEntries(said.length > 0 ? said : exampleValues(form));
  const handoff = form.split('\n').findLast((line) => !line.includes('[f'));
  return {
    moves: [
      { says: 'Посмотрю, что спрашивает форма.', tool: BROWSER_FORM, args: {} },
      { tool: BROWSER_FILL, args: { values, handoff } },
      ...untilPerson(results[1]),
    ],
    end: tellPage(results),
  };
}

function exampleValues(form: string): (readonly [field: string, value: string])[] {
  return Array.from(form.matchAll(FIELD)).flatMap(([, field = '', kind, name = '', more = '']) => {
    // Only the person knows it: asked for, it is outlined.
    if (more.includes('👤')) return [[field, '']];
    const [, , choice] = kind === 'select' ? (/^: ([^|]*)\| ([^|=]*)/.exec(more) ?? []) : [];
    const value = choice?.trim() ?? EXAMPLES.find(([called]) => called.test(name))?.[1];
    return value === undefined ? [] : [[field, value]];
  });
}
