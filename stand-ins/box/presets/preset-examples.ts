/*
 * Puts three ready presets into a box, so that the sidebar has something to show. Each document is
 * checked against the contract's schema and then added straight to the catalogue, shared with the
 * whole box and switched on. That skips the route for administrators, which would refuse
 * unavailable skills or connectors and would add the preset switched off.
 */
import { type PresetDocument, presetDocumentSchema } from '../../../src/contract/presets.ts';
import type { BoxParts, ExamplePeople } from '../box-parts.ts';
import { openPresets } from './preset-routes.ts';

/**
 * The order here is the order of the buttons. Nothing checks the skills and connectors named here
 * against the catalogues, so a renamed skill has to be renamed here as well, both in the skills
 * list and after the slash in the messages. Each skill that a message calls by a slash is also
 * listed in its own document. The preview ids are all null, as the route for presets refuses a
 * document that has one.
 */
const DOCUMENTS: readonly PresetDocument[] = [
  {
    title: 'Договоры',
    icon: 'scale',
    hero: {
      title: 'Проверим договор?',
      subtitle: 'Приложите файл — покажу опасные условия и подскажу, как их исправить',
    },
    sites: ['https://pravo.gov.ru', 'https://kad.arbitr.ru'],
    skills: ['contract-review', 'document-summary'],
    connectors: [],
    groups: [
      {
        icon: 'file-check',
        title: 'Перед подписанием',
        jtbd: 'Понять за десять минут, можно ли подписывать',
        previewAssetId: null,
        prompts: [
          { title: 'Найти риски', message: '/contract-review Проверь приложенный договор. Мы — заказчик.' },
          {
            title: 'Сравнить редакции',
            message: 'Сравни две приложенные редакции договора и покажи, что изменилось по смыслу.',
          },
        ],
      },
      {
        icon: 'file-text',
        title: 'Разобраться',
        jtbd: '',
        previewAssetId: null,
        prompts: [{ title: 'Пересказать коротко', message: '/document-summary Перескажи приложенный документ.' }],
      },
    ],
  },
  {
    title: 'Встречи',
    icon: 'calendar-days',
    hero: { title: 'К какой встрече готовимся?', subtitle: 'Повестка, протокол и письма участникам' },
    sites: ['https://telemost.yandex.ru'],
    skills: ['meeting-minutes', 'business-letter'],
    connectors: ['calendar', 'directory'],
    groups: [
      {
        icon: 'clipboard-list',
        title: 'До встречи',
        jtbd: 'Прийти подготовленным',
        previewAssetId: null,
        prompts: [
          { title: 'Составить повестку', message: 'Составь повестку встречи на 45 минут. Тема: ' },
          { title: 'Пригласить участников', message: '/business-letter Напиши приглашение на встречу. Тема и время: ' },
        ],
      },
      {
        icon: 'notebook-pen',
        title: 'После встречи',
        jtbd: 'Ничего не потерять из договорённостей',
        previewAssetId: null,
        prompts: [{ title: 'Сделать протокол', message: '/meeting-minutes Сделай протокол из приложенных заметок.' }],
      },
    ],
  },
  {
    title: 'Данные и отчёты',
    icon: 'chart-column',
    hero: { title: 'Что посчитаем?', subtitle: 'Приложите таблицу или назовите показатель' },
    sites: ['https://rosstat.gov.ru', 'https://cbr.ru'],
    skills: ['table-check'],
    connectors: ['crm'],
    groups: [
      {
        icon: 'table',
        title: 'Своя таблица',
        jtbd: 'Получить цифры, на которые можно опереться',
        previewAssetId: null,
        prompts: [
          { title: 'Проверить данные', message: '/table-check Проверь приложенную таблицу.' },
          {
            title: 'Собрать дашборд',
            message: 'Собери дашборд из приложенной таблицы: главные показатели и динамика по месяцам.',
          },
        ],
      },
      {
        icon: 'landmark',
        title: 'Открытые источники',
        jtbd: '',
        previewAssetId: null,
        prompts: [
          {
            title: 'Найти показатель',
            message: 'Найди на сайте Росстата инфляцию по месяцам за последний год и сведи в таблицу.',
          },
        ],
      },
    ],
  },
];

export function addPresetExamples({ database }: BoxParts, { administrator }: ExamplePeople): void {
  // Positions come from the index: 0 for contracts, 1 for meetings and 2 for data. The count
  // starts at 0 whatever is stored, so it suits a box that has no presets yet. The next preset
  // added through the route gets 3.
  for (const [position, example] of DOCUMENTS.entries()) {
    // Throws when an example no longer fits the schema, which stops the filling at once instead of
    // storing a broken preset. The parsed result is what gets stored, not the literal above.
    const document = presetDocumentSchema.parse(example);
    const details = { document, position };
    // The entry's name repeats the document's title, as it does when a preset is created or
    // changed through the routes.
    openPresets(database).add(
      { name: document.title, enabled: true, scope: { kind: 'box' }, details },
      administrator.id,
    );
  }
}
