/*
 * Describes the programs on the person's computer in which the agent can work, and gives them one
 * interface. Each descriptor carries its texts and the calls to the bridge; the answers, which
 * differ between Office and Blender, are mapped to one status before anything else sees them. The
 * functions at the end read that status and decide what the window offers: choosing a location,
 * counting finished steps, asking for attention. A new program needs a descriptor in the list and
 * a mapping to the common status.
 */
import Cuboid from 'lucide-react/icons/box';
import FileText from 'lucide-react/icons/file-text';
import Presentation from 'lucide-react/icons/presentation';
import Sheet from 'lucide-react/icons/sheet';
import {
  BLENDER_ADDON_MAKER,
  type BlenderStatus,
  type BlenderSwitch,
  type OfficeAddinStatus,
  type OfficeApplication,
} from '../../shared/local-applications.ts';
import { type Result, success } from '../../shared/result.ts';
import { bridge } from '../page-bridge.ts';

export interface LocalAppStatus {
  /**
   * The two states left out are renamed by the mappings: disabled_by_word becomes disabled_by_app,
   * and connected becomes on. The type keeps the old names from slipping through.
   */
  readonly state:
    | Exclude<OfficeAddinStatus['state'] | BlenderStatus['state'], 'disabled_by_word' | 'connected'>
    | 'disabled_by_app';
  /** It is set up on this computer. */
  readonly registered: boolean;
  /** What there is to say of the state. */
  readonly message: string;
  /** Of Blender: the agent is offered its tools. */
  readonly toolsOn?: boolean;
  /** Of Blender: the program itself has confirmed the state. */
  readonly verified?: boolean;
  /** Of Blender: its add-on is missing, and only the person can install it. */
  readonly installByHand?: true;
}

interface AppCapability {
  readonly what: string;
  /** Who decides it. */
  readonly who: string;
  /** The agent asks first. */
  readonly asks?: true;
}

/** A program of the person's own in which the agent can work. */
export interface LocalApp {
  readonly id: 'word' | OfficeApplication | 'blender';
  readonly name: string;
  readonly logo: typeof FileText;
  readonly tagline: string;
  readonly capabilities: readonly AppCapability[];
  readonly warning?: readonly string[];
  readonly steps?: readonly string[];
  /** Said while something that takes long is being done. */
  readonly patience?: string;
  /**
   * Asks the program's side for the present state, while setEnabled changes it and brings back the
   * new state or a reason.
   */
  status(): Promise<LocalAppStatus>;
  setEnabled(enabled: boolean): Promise<Result<LocalAppStatus>>;
  /**
   * Optional, as is choosing a location: among the programs here only Blender has them, so callers
   * must check before calling.
   */
  recheck?(): Promise<LocalAppStatus>;
  /** Null when the person chose nothing. */
  chooseLocation?(): Promise<Result<LocalAppStatus> | null>;
}

const WORD: LocalApp = {
  id: 'word',
  name: 'Word',
  logo: FileText,
  tagline: 'Читает документы и предлагает правки',
  capabilities: [
    { what: 'Читает открытые документы', who: 'сам' },
    { what: 'Предлагает правки исправлениями', who: 'решаете вы, по каждой правке' },
  ],
  // The bridge is fetched at each call and not when the module loads, which also lets tests put
  // their fake in its place first.
  status: async () => fromWord(await bridge().word.status()),
  setEnabled: async (enabled) => mapped(await bridge().word.setEnabled(enabled), fromWord),
};

/**
 * Shared by two capabilities of Excel, so that the promise about undoing reads the same in both.
 */
const UNDONE_IN_EXCEL = 'сам, откатить можно на ленте Excel, пока книга открыта';

/**
 * officeApp is a function declaration and so is hoisted, which allows its use above the place
 * where it is written.
 */
const EXCEL = officeApp('excel', {
  name: 'Excel',
  logo: Sheet,
  tagline: 'Читает книги и показывает нужные ячейки',
  capabilities: [
    { what: 'Читает значения и формулы открытых книг', who: 'сам' },
    { what: 'Находит ошибки в расчётах и их причину', who: 'сам' },
    { what: 'Пишет в пустые ячейки и меняет оформление', who: UNDONE_IN_EXCEL },
    {
      what: 'Сортирует, фильтрует, строит сводные таблицы, диаграммы, списки и правила оформления',
      who: UNDONE_IN_EXCEL,
    },
    { what: 'Заменяет данные в заполненных ячейках', who: 'спросит заранее', asks: true },
    {
      what: 'Меняет то, что нельзя откатить: готовую сводную таблицу, уже стоящий фильтр или список',
      who: 'спросит заранее',
      asks: true,
    },
  ],
});

const POWERPOINT = officeApp('powerpoint', {
  name: 'PowerPoint',
  logo: Presentation,
  tagline: 'Читает презентации и правит слайды',
  capabilities: [
    { what: 'Читает слайды, заметки и шаблон', who: 'сам' },
    { what: 'Смотрит на слайд как на картинку', who: 'сам' },
    { what: 'Правит слайды, текст, таблицы, диаграммы и схемы', who: 'сам, сразу в презентации' },
    { what: 'Сохраняет и закрывает файл', who: 'только вы' },
  ],
});

/** The first paragraph also opens the question before each script. */
export const BLENDER_WARNING = [
  'Ассистент может выполнять в Blender скрипты на Python. Скрипт работает с правами вашей учётной записи: он может менять и удалять файлы на компьютере, отправлять данные в интернет и запускать программы. Подсказку выполнить плохой скрипт может содержать и чужой файл .blend.',
  'Перед каждым скриптом Orvanta покажет его текст и спросит вас, в любом режиме чата. Разрешайте только то, что понимаете.',
  'Пока дополнение включено и Blender запущен, любая программа на этом компьютере может выполнить в Blender свой код: без вопроса и без участия Orvanta. Кнопка «Отключить Blender» этого не меняет. Чтобы закрыть эту возможность, выключите дополнение MCP в самом Blender: Edit → Preferences → Add-ons.',
] as const;

/**
 * The only program here with a warning and steps. The four steps match the numbers in STEPS_DONE,
 * so a change of one needs a change of the other.
 */
const BLENDER: LocalApp = {
  id: 'blender',
  name: 'Blender',
  logo: Cuboid,
  tagline: 'Читает сцену, видит окно, выполняет скрипты с вашего разрешения',
  capabilities: [
    { what: 'Читает сцену: объекты, их положение и размеры', who: 'сам' },
    { what: 'Смотрит на снимок окна Blender', who: 'сам' },
    { what: 'Выполняет скрипты на Python', who: 'спросит каждый раз', asks: true },
  ],
  warning: BLENDER_WARNING,
  steps: [
    'Blender 5.1 или новее',
    `Дополнение MCP от ${BLENDER_ADDON_MAKER}`,
    'Разрешение Allow Online Access в настройках Blender',
    'Подключение',
  ],
  patience: 'Это может занять пару минут…',
  status: async () => fromBlender(await bridge().blender.status()),
  // Blender's switch answers with a bare status or a refusal, hence a mapping of its own instead
  // of the one for Office.
  setEnabled: async (enabled) => blenderResult(await bridge().blender.setEnabled(enabled)),
  recheck: async () => fromBlender(await bridge().blender.recheck()),
  async chooseLocation() {
    const chosen = await bridge().blender.chooseExecutable();
    // Null passes through untouched and means that nothing was chosen, which is no failure.
    return chosen && blenderResult(chosen);
  },
};

/**
 * The tests find a program here by its id, so ids must not repeat.
 */
export const LOCAL_APPS: readonly LocalApp[] = [WORD, EXCEL, POWERPOINT, BLENDER];

/**
 * Excel and PowerPoint differ in their texts and id alone; the id goes along with each call to the
 * bridge.
 */
function officeApp(
  id: OfficeApplication,
  descriptor: Pick<LocalApp, 'name' | 'logo' | 'tagline' | 'capabilities'>,
): LocalApp {
  return {
    id,
    ...descriptor,
    // Office add-ins answer in the same form as Word, so Word's mapping serves them too, its odd
    // state name included.
    status: async () => fromWord(await bridge().office.status(id)),
    setEnabled: async (enabled) => mapped(await bridge().office.setEnabled(id, enabled), fromWord),
  };
}

function fromWord({ state, ...status }: OfficeAddinStatus): LocalAppStatus {
  // The state is written after the spread, and the other fields, such as the message, go over
  // unchanged.
  return { ...status, state: state === 'disabled_by_word' ? 'disabled_by_app' : state };
}

function fromBlender({ state, enabled, ...status }: BlenderStatus): LocalAppStatus {
  // One flag fills two fields: enabled says both that Blender is set up and that its tools are
  // offered. That is independent of the connection, so the tools can be on while the state is
  // no_connection.
  return { ...status, state: state === 'connected' ? 'on' : state, registered: enabled, toolsOn: enabled };
}

function blenderResult(answer: BlenderSwitch): Result<LocalAppStatus> {
  // An answer with ok is a refusal and is returned as it is; one without it is a status and is
  // wrapped as a success. A status must therefore never gain a field named ok.
  return 'ok' in answer ? answer : success(fromBlender(answer));
}

function mapped(answer: Result<OfficeAddinStatus>, map: (status: OfficeAddinStatus) => LocalAppStatus) {
  // Only the value of a success is mapped; a failure keeps its reason.
  return answer.ok ? success(map(answer.value)) : answer;
}

/** How one of them stands in the window. */
export interface LocalAppRow {
  readonly app: LocalApp;
  /** Null until it is known. */
  readonly status: LocalAppStatus | null;
  /**
   * Null when nothing has failed.
   */
  readonly failure: string | null;
  /** Something that the person asked for is being done. */
  readonly busy: boolean;
  toggle(enabled: boolean): Promise<void>;
  recheck(): Promise<void>;
  chooseLocation(): Promise<void>;
}

/**
 * A row starts without a status, so the functions below must all accept null.
 */
export const INITIAL_ROW: Pick<LocalAppRow, 'status' | 'failure' | 'busy'> = {
  status: null,
  failure: null,
  busy: false,
};

/** The person may say where the program lies. */
export function canChooseLocation({ app, status }: Pick<LocalAppRow, 'app' | 'status'>): boolean {
  // Programs without the method drop out first. Nothing is offered either while the status isn't
  // known or when the program is unavailable.
  if (!app.chooseLocation || status === null || status.state === 'unavailable') return false;
  // Compared with false on purpose: a status that says nothing about confirmation is not the same
  // as an unconfirmed one. Being unconfirmed is enough even when the state is on.
  return status.state === 'not_found' || status.state === 'version_too_old' || status.verified === false;
}

/**
 * Counts the steps already behind the person: with addon_missing the right version is there, which
 * makes 1, and off leaves just the connection, which makes 3. States without an entry, such as
 * not_checked, have no known number.
 */
const STEPS_DONE: Partial<Record<LocalAppStatus['state'], number>> = {
  // biome-ignore-start lint/style/useNamingConvention: states of the program
  not_found: 0,
  version_too_old: 0,
  addon_missing: 1,
  online_access_needed: 2,
  off: 3,
  no_connection: 3,
  on: 4,
  // biome-ignore-end lint/style/useNamingConvention: as above
};

/** Null where the steps aren't shown. */
export function stepsDone({ status }: Pick<LocalAppRow, 'status'>): number | null {
  // An unconfirmed state gives no number, because the steps would claim more than is known. The ??
  // keeps a 0 as a real count, so a Blender that wasn't found shows no step done instead of no
  // steps.
  return status?.verified ? (STEPS_DONE[status.state] ?? null) : null;
}

export function appNeedsHelp({ status, failure }: Pick<LocalAppRow, 'status' | 'failure'>): boolean {
  // Any failure counts, an empty text included; a program that switched the add-in off needs the
  // person even without one.
  return failure !== null || status?.state === 'disabled_by_app';
}

/** A change of it changes what the agent is offered. */
export function toolsOn(status: LocalAppStatus | null): boolean {
  // Blender's own flag wins when it is there, even if it is false while the state is on. The
  // Office programs have no such flag and go by the state; an unknown status gives false.
  return status?.toolsOn ?? status?.state === 'on';
}
