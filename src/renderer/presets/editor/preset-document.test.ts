import { expect, test } from 'vitest';
import type { PresetDocument } from '../../../contract/presets.ts';
import { readPresetView, readPresetViews, referenceErrors, serverWarnings } from './preset-answers.ts';
import { type FieldMessages, promptWarnings, unknownSkillWarning, validatePresetDocument } from './preset-checks.ts';
import { blankPresetDocument, coercePresetDocument, moveItem } from './preset-document.ts';
import { exportFileName, exportPresetJson, importPresetJson } from './preset-file.ts';

const GROUP = {
  icon: 'folder',
  title: 'Начать',
  jtbd: '',
  previewAssetId: null,
  prompts: [{ title: 'Спросить', message: 'Что нового?' }],
};

const document = (change: Partial<PresetDocument> = {}): PresetDocument => ({
  title: 'Продажи',
  icon: 'sparkles',
  hero: { title: 'С чего начнём?', subtitle: 'Выберите задачу' },
  sites: [],
  skills: [],
  connectors: [],
  groups: [GROUP],
  ...change,
});

const errorsOf = (change: Partial<PresetDocument>): FieldMessages => {
  const check = validatePresetDocument(document(change));
  return check.ok ? {} : check.errors;
};

const NOT_A_SITE = expect.stringMatching(/^Не похоже на адрес сайта — например, /);

test.each<[string, Partial<PresetDocument>, FieldMessages]>([
  ['spaces for a title', { title: '   ' }, { title: 'Заполните поле' }],
  ['a long title', { title: 'я'.repeat(61) }, { title: 'Не длиннее 60 знаков' }],
  ['a skill of capitals', { skills: ['Mail'] }, { 'skills.0': 'Такого навыка нет в каталоге' }],
  ['an icon of capitals', { icon: 'Folder Open' }, { icon: 'Выберите иконку из списка' }],
  ['a text that can’t be stored', { title: 'a\0b' }, { title: 'Проверьте поле' }],
  ['no groups', { groups: [] }, { groups: 'Нужна хотя бы одна группа' }],
  ['too many groups', { groups: Array(9).fill(GROUP) }, { groups: 'Не больше 8' }],
  [
    'a group without prompts',
    { groups: [{ ...GROUP, prompts: [] }] },
    { 'groups.0.prompts': 'В группе нужен хотя бы один промпт' },
  ],
  ['a skill twice', { skills: ['a', 'a'] }, { skills: 'Навыки повторяются' }],
  [
    'sites of every wrong kind',
    { sites: ['', 'ftp://a.ru', 'https://anna:secret@a.ru', 'a.ru'] },
    { 'sites.0': NOT_A_SITE, 'sites.1': NOT_A_SITE, 'sites.2': 'Адрес без логина и пароля' },
  ],
  ['the same site written in two ways', { sites: ['a.ru', 'https://a.ru'] }, { sites: 'Сайты повторяются' }],
  ['too many sites, one of them twice', { sites: Array(9).fill('a.ru') }, { sites: 'Не больше 8' }],
])('%s: the field says what to mend', (_, change, messages) => {
  expect(errorsOf(change)).toEqual(messages);
});

test('a blank document tells of each field that is to be filled in', () => {
  expect(Object.keys(errorsOf(blankPresetDocument()))).toEqual([
    'title',
    'hero.title',
    'hero.subtitle',
    'groups.0.title',
    'groups.0.prompts.0.title',
    'groups.0.prompts.0.message',
  ]);
});

test('a document that breaks the rules is opened with all that can be used of it', () => {
  expect([[], null, 'текст', { icon: 'x' }].map(coercePresetDocument)).toEqual([null, null, null, null]);
  expect(coercePresetDocument({ groups: [] })).toEqual({ ...blankPresetDocument(), groups: [] });
  const broken = {
    title: 'Т',
    skills: ['a', 7],
    groups: [null, { title: 'Г', previewAssetId: 'old', prompts: 'нет' }],
  };
  expect(coercePresetDocument(broken)).toEqual({
    ...blankPresetDocument(),
    title: 'Т',
    skills: ['a'],
    groups: [{ icon: 'folder', title: 'Г', jtbd: '', previewAssetId: null, prompts: [] }],
  });
});

test('a preset comes back from its file as it was written, and others are refused by name', () => {
  const written = document({ sites: ['https://a.ru'], skills: ['a'] });
  const text = exportPresetJson(written);
  expect(text).toMatch(/[^\n]\n$/);
  expect(importPresetJson(text)).toEqual({ ok: true, value: written });
  const foreign = JSON.stringify({ title: '', sites: [' a.ru ', 7, 'ftp://b.ru'] });
  expect(importPresetJson(foreign)).toMatchObject({ value: { sites: ['https://a.ru', 'ftp://b.ru'] } });
  expect(importPresetJson('[]')).toEqual({ ok: false, reason: 'Файл не похож на пресет' });
  expect(importPresetJson('{')).toEqual({ ok: false, reason: 'Файл не похож на пресет: это не JSON' });
});

test('the file is named after the preset, without what no file name can hold', () => {
  const names = ['Отчёт: план/факт?', '  ', '../../etc', '🧾'.repeat(90)].map((title) =>
    exportFileName(document({ title })),
  );
  expect(names).toEqual(['Отчёт  план факт.json', 'preset.json', '.. .. etc.json', `${'🧾'.repeat(60)}.json`]);
});

test('what the server can’t find, or doesn’t know, is said at its field', () => {
  const written = document({
    skills: ['a', 'b'],
    connectors: ['crm'],
    groups: [{ ...GROUP, prompts: [{ title: 'П', message: '/a и /b, потом /c' }] }],
  });
  const references = [
    { kind: 'skill', name: 'b' },
    { kind: 'connector', slug: 'crm' },
    { kind: 'skill', name: 'x' },
    7,
  ];
  expect(referenceErrors(written, { references })).toEqual({
    'skills.1': 'Навык не виден в области пресета',
    'connectors.0': 'Коннектор не виден в области пресета',
  });
  const first = { 'groups.0.prompts.0.message': unknownSkillWarning('b') };
  const warnings = [{ group: 0, prompt: 0, skill: 'b' }, { group: 0, prompt: 0, skill: 'c' }, { group: 'x' }];
  expect(serverWarnings({ warnings })).toEqual(first);
  expect(promptWarnings(written, new Set(['a']))).toEqual(first);
});

test('records that can’t be read are left out of the list, and what is no list isn’t an empty one', () => {
  const view = { id: '1', enabled: true, document: document() };
  expect(readPresetViews({ presets: [view, { id: 2 }, { id: '3' }] })).toEqual([view]);
  expect([readPresetView({ id: '1' }), readPresetViews('x'), readPresetViews({})]).toEqual([null, null, null]);
});

test('an item moves to its new place, and one that isn’t there moves nothing', () => {
  const items = ['а', 'б', 'в'];
  expect([moveItem(items, 0, 2), moveItem(items, 2, 0), moveItem(items, 3, 0)].map((moved) => moved.join(''))).toEqual([
    'бва',
    'ваб',
    'абв',
  ]);
});
