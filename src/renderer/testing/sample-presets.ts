import type { PresetDocument } from '../../contract/presets.ts';

/** Needs two connectors, and a third that nobody has. */
export const MEETINGS: PresetDocument = {
  title: 'Встречи',
  icon: 'calendar-days',
  hero: { title: 'К какой встрече готовимся?', subtitle: 'Повестка, протокол и письма участникам' },
  sites: [],
  skills: [],
  connectors: ['calendar', 'crm', 'unknown'],
  groups: [
    {
      icon: 'clipboard-list',
      title: 'До встречи',
      jtbd: '',
      previewAssetId: null,
      prompts: [
        { title: 'Составить повестку', message: 'Составь повестку. Тема: [тема]' },
        { title: 'Пригласить участников', message: 'Напиши приглашение на встречу.' },
      ],
    },
    {
      icon: 'no-such-icon',
      title: 'После встречи',
      jtbd: '',
      previewAssetId: null,
      prompts: [{ title: 'Сделать протокол', message: 'Сделай протокол.' }],
    },
  ],
};
