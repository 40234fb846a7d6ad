/*
 * Defines the tabs of the settings and who gets them. The role and the person's groups pick the
 * groups of tabs, these are flattened into one list, and a wanted id is then matched against that
 * list. It is all constant data and pure functions, so a caller can work it out again on each
 * render and follow a change of rights.
 */
import Blocks from 'lucide-react/icons/blocks';
import Bot from 'lucide-react/icons/bot';
import Building2 from 'lucide-react/icons/building-2';
import Database from 'lucide-react/icons/database';
import Globe from 'lucide-react/icons/globe';
import Info from 'lucide-react/icons/info';
import LayoutGrid from 'lucide-react/icons/layout-grid';
import Palette from 'lucide-react/icons/palette';
import Plug from 'lucide-react/icons/plug';
import ScrollText from 'lucide-react/icons/scroll-text';
import User from 'lucide-react/icons/user';
import Users from 'lucide-react/icons/users';
import { canManageCatalog, type Role } from '../organisation/catalogue-records.ts';
import type { OwnGroup } from '../organisation/person.ts';

/** The tabs by their ids, each with the title of its header. */
export const TAB_TITLE = {
  account: 'Аккаунт',
  appearance: 'Оформление',
  skills: 'Навыки',
  browser: 'Браузер',
  about: 'О программе',
  connectors: 'Коннекторы',
  apps: 'Приложения',
  users: 'Сотрудники',
  groups: 'Отделы',
  'models-admin': 'Модели',
  'skills-admin': 'Навыки команды',
  'presets-admin': 'Пресеты',
  'data-admin': 'Данные',
} as const;

/**
 * Taken from the titles, so a new tab starts with its title there.
 */
export type SettingsTabId = keyof typeof TAB_TITLE;

interface SettingsTab {
  readonly id: SettingsTabId;
  readonly label: string;
  readonly icon: typeof User;
  /** It is announced, but can't be opened yet. */
  readonly disabled?: boolean;
}

interface SettingsGroup {
  readonly heading: string;
  readonly tabs: readonly SettingsTab[];
}

/**
 * The label is the text of the button and is the title unless another is given. The header of the
 * page is read from TAB_TITLE by the id.
 */
const tab = (id: SettingsTabId, icon: SettingsTab['icon'], label: string = TAB_TITLE[id]) => ({ id, label, icon });

const SETTINGS_GROUPS: readonly SettingsGroup[] = [
  {
    heading: 'Общее',
    tabs: [
      tab('account', User),
      tab('appearance', Palette),
      tab('skills', ScrollText),
      tab('browser', Globe),
      tab('about', Info),
    ],
  },
  { heading: 'Интеграции', tabs: [tab('connectors', Plug), tab('apps', Blocks)] },
];

const ADMIN_GROUP: SettingsGroup = {
  heading: 'Управление',
  tabs: [
    tab('users', Users),
    tab('groups', Building2),
    tab('models-admin', Bot),
    tab('skills-admin', ScrollText),
    tab('presets-admin', LayoutGrid),
    tab('data-admin', Database),
  ],
};

/**
 * Shares the id 'skills-admin' with the group above, so it leads to the same page. The headings
 * are the same too and serve as keys in the dialog, so one person must not get both groups.
 */
const MANAGER_GROUP: SettingsGroup = {
  heading: 'Управление',
  tabs: [tab('skills-admin', ScrollText, 'Навыки отдела')],
};

export const DEFAULT_SETTINGS_TAB: SettingsTabId = 'account';

/**
 * One managed group is enough; an empty list gives false.
 */
const managesSomething = (ownGroups: readonly OwnGroup[]) => ownGroups.some(({ manages }) => manages);

/**
 * The right to the catalogue is asked first: an owner who also manages a group gets the six tabs
 * of the administration and not the manager's one on top. The common groups stay in front in each
 * case.
 */
export function settingsGroupsFor(role: Role | null, ownGroups: readonly OwnGroup[]): readonly SettingsGroup[] {
  if (canManageCatalog(role)) return [...SETTINGS_GROUPS, ADMIN_GROUP];
  return managesSomething(ownGroups) ? [...SETTINGS_GROUPS, MANAGER_GROUP] : SETTINGS_GROUPS;
}

export const settingsTabsFor = (role: Role | null, ownGroups: readonly OwnGroup[]) =>
  settingsGroupsFor(role, ownGroups).flatMap(({ tabs }) => tabs);

/** The wanted one, unless this person doesn't have it. */
export function resolveActiveTab(wanted: SettingsTabId, tabs: readonly SettingsTab[]): SettingsTabId {
  // A disabled tab can't be landed on, even if it is the wanted one. After that comes the first
  // open tab, so 'users' gives 'account' for a member, and the default is left for an empty list.
  const open = tabs.filter(({ disabled }) => !disabled);
  return (open.find(({ id }) => id === wanted) ?? open[0])?.id ?? DEFAULT_SETTINGS_TAB;
}
