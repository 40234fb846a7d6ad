/*
 * Checks how preset sites, documents, lists and skill mentions are read. The fixtures nest into
 * one valid document; each refusal replaces one member of it and expects exactly one issue, at
 * that member's path.
 */
import { expect, test } from 'vitest';
import { presetDocumentSchema, presetSiteSchema, presetSkillMentions, readPresets } from './presets.ts';

const NOT_ABSOLUTE = 'site must be an absolute http(s) address';

// In crm.example:8080 the digit after the colon marks a port, so https is still put in front. HTTP
// in capitals already counts as a scheme and is kept as typed.
test.each([
  [' crm.example ', 'https://crm.example'],
  ['crm.example:8080/a?b#c', 'https://crm.example:8080/a?b#c'],
  ['HTTP://crm.example', 'HTTP://crm.example'],
  ['https://пример.рф/каталог', 'https://пример.рф/каталог'],
])('the site %j is kept as %j', (text, site) => {
  expect(presetSiteSchema.parse(text)).toBe(site);
});

test.each([
  ['', [NOT_ABSOLUTE]],
  ['ftp://crm.example', [NOT_ABSOLUTE]],
  ['javascript:alert(1)', [NOT_ABSOLUTE]],
  ['https://crm\t.example', [NOT_ABSOLUTE]],
  ['https://ivan@crm.example', ['site must carry no credentials']],
])('the site %j is refused', (text, messages) => {
  expect(presetSiteSchema.safeParse(text).error?.issues.map(({ message }) => message)).toEqual(messages);
});

const prompt = { title: 'Письмо', message: 'Напиши письмо' };
const group = { icon: 'bar-chart', title: 'Почта', prompts: [prompt] };
/**
 * The title is 60 letters with a space on each side, 62 in all, so it passes only if trimming
 * comes before the length check.
 */
const document = {
  title: ` ${'я'.repeat(60)} `,
  icon: 'mail',
  hero: { title: 'Почта', subtitle: 'За вас' },
  groups: [group],
};

test('a document is kept trimmed, with what it leaves out filled in', () => {
  expect(presetDocumentSchema.parse({ ...document, extra: 1 })).toEqual({
    ...document,
    title: 'я'.repeat(60),
    sites: [],
    skills: [],
    connectors: [],
    groups: [{ ...group, jtbd: '', previewAssetId: null }],
  });
});

test.each([
  [{ title: '  ' }, 'title'],
  [{ title: 'a\0' }, 'title'],
  [{ icon: 'bar_chart' }, 'icon'],
  [{ icon: 'bar--chart' }, 'icon'],
  [{ sites: ['crm.example', 'https://crm.example'] }, 'sites'],
  [{ skills: ['offer', 'offer'] }, 'skills'],
  [{ connectors: ['crm', 'crm'] }, 'connectors'],
  [{ groups: [] }, 'groups'],
  [{ groups: [{ ...group, prompts: [] }] }, 'groups.0.prompts'],
  [{ groups: [{ ...group, prompts: Array(7).fill(prompt) }] }, 'groups.0.prompts'],
])('a document with %j is refused there', (change, place) => {
  const { error } = presetDocumentSchema.safeParse({ ...document, ...change });
  expect(error?.issues.map(({ path }) => path.join('.'))).toEqual([place]);
});

test('skills are found where a prompt mentions them', () => {
  // In the second list, only the /offer after the line break counts: the others have a wrong
  // character before or after them, or a name that doesn't match. The third holds near misses of
  // about 100,000 characters each, which must give nothing and not stall the search.
  const messages = [
    ['Привет', '/offer и «/price-list», затем (/a_1).'],
    ['src/offer https://crm.example/offer /offer- /offerX /Offer /a--b', 'Ещё\n/offer'],
    [`/${'a-'.repeat(50_000)} a${'/a'.repeat(50_000)}`],
  ];
  // jtbd and previewAssetId are spelt out because the function takes the parsed type, in which
  // defaults are already filled in.
  const groups = messages.map((texts) => ({
    ...group,
    jtbd: '',
    previewAssetId: null,
    prompts: texts.map((message) => ({ title: 'a', message })),
  }));
  expect(presetSkillMentions({ groups })).toEqual([
    { skill: 'offer', group: 0, prompt: 1 },
    { skill: 'price-list', group: 0, prompt: 1 },
    { skill: 'a_1', group: 0, prompt: 1 },
    { skill: 'offer', group: 1, prompt: 1 },
  ]);
});

test('a preset that can’t be read doesn’t take the others with it', () => {
  const sales = { id: 'sales', updatedAt: '2026-05-01', document };
  const broken = { ...sales, id: 'broken', document: { ...document, icon: '../x' } };
  expect(readPresets({ presets: [sales, broken, null] }).map(({ id }) => id)).toEqual(['sales']);
  // A body that isn't an object reads as no presets instead of throwing.
  expect(readPresets('')).toEqual([]);
});
