/*
 * Connects an add-in to one Office program by writing registry keys under HKCU, and tells how
 * things stand by reading them back. The registry is the only record, so nothing is remembered
 * between calls. Enabling and refreshing ask status whether they may write; enabling and disabling
 * ask it again for their result. Registration writes the class first and the add-in's own key
 * last, with a stamp of file and version that refresh compares later, so that an updated
 * application registers itself again.
 */
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { createLanes } from '../../../shared/lanes.ts';
import type { OfficeAddinStatus } from '../../../shared/local-applications.ts';
import type { RegistryValue, WindowsRegistry } from '../windows/windows-registry.ts';

/** What brings the agent into one of the person's Office programs. */
export interface OfficeAddin {
  status(): Promise<OfficeAddinStatus>;
  /**
   * Resolves with the state read back from the registry. Where enabling isn't possible, that state
   * says why and nothing is written.
   */
  setEnabled(enabled: boolean): Promise<OfficeAddinStatus>;
  /** Registers an enabled add-in anew for this version of the program. */
  refresh(): Promise<void>;
}

export interface AddinRegistration {
  /** The Office program's name. */
  readonly program: string;
  readonly classId: string;
  readonly progId: string;
  /** Where any default value says that the program is installed; null: it isn't looked for. */
  readonly installedKeys: readonly string[] | null;
}

interface OfficeAddinDeps {
  /** The add-in's file; null: there is none. */
  readonly library: string | null;
  /** Orvanta's own. */
  readonly version: string;
  readonly platform: NodeJS.Platform;
  readonly registry: WindowsRegistry;
}

type State = OfficeAddinStatus['state'];

/** The Office program starts the add-in with itself. */
const LOADED_AT_START = 3;

/** Registers an add-in for the person who is logged in to Windows. */
export function createOfficeAddin(registration: AddinRegistration, deps: OfficeAddinDeps): OfficeAddin {
  const { program, classId, progId, installedKeys } = registration;
  const { library, version, platform, registry } = deps;
  const addinKey = `HKCU\\Software\\Microsoft\\Office\\${program}\\Addins\\${progId}`;
  const progIdKey = `HKCU\\Software\\Classes\\${progId}`;
  // The class is written to both views, because on 64-bit Windows a 32-bit Office looks for it
  // under Wow6432Node.
  const classKeys = ['', 'Wow6432Node\\'].map((view) => `HKCU\\Software\\Classes\\${view}CLSID\\${classId}`);
  const inOrder = createLanes();

  const readLoadBehavior = () => registry.read(addinKey, 'LoadBehavior');

  async function isInstalled(): Promise<boolean> {
    // Without keys to look at, the program counts as installed, so its state is never
    // not_installed. Otherwise one default value among the keys is enough.
    if (!installedKeys) return true;
    const values = await Promise.all(installedKeys.map((key) => registry.read(key)));
    return values.some((value) => value !== null);
  }

  async function takesSignedOnly(): Promise<boolean> {
    const security = `Microsoft\\Office\\16.0\\${program}\\Security`;
    const keys = [`HKCU\\Software\\Policies\\${security}`, `HKLM\\Software\\Policies\\${security}`];
    const rules = [...keys, `HKCU\\Software\\${security}`].map((key) => registry.read(key, 'RequireAddinSig'));
    // A rule for the person, a rule for the machine or the program's own setting is enough by
    // itself. Only the number 1 counts, not a text.
    return (await Promise.all(rules)).includes(1);
  }

  async function stateOf(loadBehavior: RegistryValue | null): Promise<keyof typeof MESSAGES> {
    // The order decides which state wins. The program is looked for only when nothing is
    // registered, and a rule for signed add-ins outranks on, off and disabled. Without such a
    // rule, a LoadBehavior of 3 gives on, 2 gives disabled_by_word, and none gives off.
    if (loadBehavior === null && !(await isInstalled())) return 'not_installed';
    if (await takesSignedOnly()) return 'blocked_by_policy';
    if (loadBehavior === null) return 'off';
    return loadBehavior === LOADED_AT_START ? 'on' : 'disabled_by_word';
  }

  async function status(): Promise<OfficeAddinStatus> {
    if (platform !== 'win32') {
      const message = `${program} подключается к Orvanta только на Windows.`;
      return { state: 'unavailable', registered: false, message };
    }
    const loadBehavior = await readLoadBehavior();
    // Kept apart from the state: an add-in whose file has gone is unavailable and may still be
    // registered, and disable relies on this to see whether anything was left.
    const registered = loadBehavior !== null;
    if (library === null || !existsSync(library)) {
      const message = `Файлы надстройки ${program} не найдены. Переустановите Orvanta.`;
      return { state: 'unavailable', registered, message };
    }
    const state = await stateOf(loadBehavior);
    return { state, registered, message: MESSAGES[state](program) };
  }

  /** What names the add-in's file and version; the stamp tells whether both are still those that were registered. */
  function identity(file: string) {
    const codeBase = `file:///${file.replaceAll('\\', '/')}`;
    const assembly = `${progId}, Version=${assemblyVersion(version)}, Culture=neutral, PublicKeyToken=null`;
    const stamp = createHash('sha256').update(`${codeBase}|${assembly}`).digest('hex').slice(0, 32);
    return { codeBase, assembly, stamp };
  }

  /** The add-in's own key comes last: until then the Office program knows nothing of it. */
  async function register(file: string, loadBehavior = LOADED_AT_START): Promise<void> {
    const { codeBase, assembly, stamp } = identity(file);
    for (const key of classKeys) {
      const server = `${key}\\InprocServer32`;
      await registry.write(key, progId);
      await registry.write(`${key}\\ProgId`, progId);
      await registry.write(server, 'mscoree.dll');
      await registry.write(server, 'Both', 'ThreadingModel');
      await registry.write(server, `${progId}.AddIn`, 'Class');
      await registry.write(server, assembly, 'Assembly');
      await registry.write(server, 'v4.0.30319', 'RuntimeVersion');
      await registry.write(server, codeBase, 'CodeBase');
    }
    await registry.write(`${progIdKey}\\CLSID`, classId);
    await registry.write(addinKey, 'Orvanta', 'FriendlyName');
    await registry.write(addinKey, 'Ассистент Orvanta', 'Description');
    await registry.write(addinKey, loadBehavior, 'LoadBehavior');
    // The stamp is the very last value. If an earlier write fails, the stamp is missing or still
    // the old one, so the next refresh doesn't match it and registers again.
    await registry.write(addinKey, stamp, 'OrvantaRegistration');
  }

  async function enable(): Promise<OfficeAddinStatus> {
    const before = await status();
    if (library === null || ['unavailable', 'not_installed', 'blocked_by_policy'].includes(before.state)) return before;
    // This also runs when the add-in is on or was switched off by the program: the default
    // LoadBehavior puts it back to 3.
    await register(library);
    return status();
  }

  async function disable(): Promise<OfficeAddinStatus> {
    // Removal doesn't ask for the library, so a registration can be taken away even after its file
    // is lost.
    if (platform === 'win32') {
      for (const key of [addinKey, progIdKey, ...classKeys]) await registry.remove(key);
    }
    const after = await status();
    // Success is judged by what the registry still holds, not by how each removal went.
    if (after.registered) throw new Error(`The add-in of ${program} is still registered`);
    return after;
  }

  async function refresh(): Promise<void> {
    const { state } = await status();
    // An add-in that the person hasn't enabled is never registered from here.
    if (library === null || (state !== 'on' && state !== 'disabled_by_word')) return;
    if ((await registry.read(addinKey, 'OrvantaRegistration')) === identity(library).stamp) return;
    const loadBehavior = await readLoadBehavior();
    // The present LoadBehavior is written back, so an update doesn't switch on what was switched
    // off. A value that isn't a number falls back to 3.
    await register(library, typeof loadBehavior === 'number' ? loadBehavior : undefined);
  }

  return {
    status,
    // Both changing operations queue under the same key, so a removal doesn't run in the middle of
    // a registration; status doesn't queue.
    setEnabled: (enabled) => inOrder('', enabled ? enable : disable),
    refresh: () => inOrder('', refresh),
  };
}

/**
 * The keys are also the type of what stateOf returns, so a new state needs a text here. The
 * unavailable state has two causes and gets its texts in status.
 */
const MESSAGES: Readonly<Record<Exclude<State, 'unavailable'>, (program: string) => string>> = {
  // biome-ignore-start lint/style/useNamingConvention: states of the add-in
  not_installed: (program) =>
    `${program} не найден на этом компьютере. Установите ${program} и вернитесь на эту страницу.`,
  off: (program) =>
    `${program} не подключён. Нажмите «Подключить ${program}», потом перезапустите ${program} — на вкладке «Главная» появится кнопка Orvanta. Если ${program} был открыт при отключении, кнопка исчезнет после его перезапуска.`,
  on: (program) =>
    `${program} подключён. Если ${program} был открыт, перезапустите его, затем нажмите «Подключиться» на кнопке Orvanta в ${program}.`,
  // Used for each program, not just Word, and for any LoadBehavior other than 3.
  disabled_by_word: (program) =>
    `Надстройка Orvanta выключена в ${program} — после сбоя или вручную в списке надстроек. Нажмите «Включить снова» и перезапустите ${program}. Если ${program} выключит её снова, отправьте отчёт об ошибке.`,
  blocked_by_policy: (program) =>
    `${program} настроен запускать только подписанные надстройки (центр управления безопасностью ${program} или политика компании), а надстройка Orvanta пока не подписана. Обратитесь к администратору.`,
  // biome-ignore-end lint/style/useNamingConvention: as above
};

/** Four numbers, as Windows wants them. */
function assemblyVersion(version: string): string {
  const parts = version.split(/[.+-]/);
  return [...[0, 1, 2].map((place) => (/^\d+$/.test(parts[place] ?? '') ? Number(parts[place]) : 0)), 0].join('.');
}
