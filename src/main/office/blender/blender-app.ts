/*
 * Tells how Blender stands on this computer and keeps the person's switch that lets the agent work
 * in it. Each answer comes from look, which asks the link about a running Blender first and turns
 * to the installed program only when that doesn't settle it. Starting the program is costly, so
 * what it told is remembered in probed and holds while its path and modification time stay the
 * same. Switching on goes through connect, which may install the add-on, and a counter of switches
 * keeps a slow connect from overruling a later choice.
 */
import { BLENDER_ADDON_MAKER, type BlenderStatus, type BlenderSwitch } from '../../../shared/local-applications.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { refusal } from '../../../shared/result.ts';
import type { Logger } from '../../log/logger.ts';
import { BLENDER_PORT, type BlenderIdentity, type BlenderLink, type BlenderLinkState } from './blender-link.ts';
import type { BlenderSettingsStore } from './blender-settings.ts';
import { blenderAt, type FoundBlender, findBlender } from './find-blender.ts';
import { type AddonRelease, addonRelease, INSTALL_REFUSALS, installAddon } from './install-addon.ts';
import { probeBlender } from './run-blender.ts';

/** Blender on this computer, and whether the agent may work in it. */
export interface BlenderApp {
  /** The person's switch. */
  enabled(): boolean;
  /**
   * Starts no program: it answers from the link and the remembered probe.
   */
  status(): Promise<BlenderStatus>;
  /**
   * Switching on looks first. Where the add-on is missing, it only installs it and leaves the
   * switch as it was, so a second call is needed to switch on.
   */
  setEnabled(enabled: boolean): Promise<BlenderSwitch>;
  /** Starts Blender without its window to look at it, unless one that runs tells all. */
  recheck(): Promise<BlenderStatus>;
  /**
   * Stores the path once it proves to be a Blender, then looks at it at once.
   */
  chooseExecutable(path: string): Promise<BlenderSwitch>;
}

interface BlenderAppDeps {
  readonly settings: BlenderSettingsStore;
  readonly link: Pick<BlenderLink, 'check'>;
  readonly logger: Logger;
  /**
   * Null means that the add-on can only be installed by hand. Left out, it is what addonRelease()
   * gives, as a default fills in for undefined only.
   */
  readonly release?: AddonRelease | null;
  readonly platform?: NodeJS.Platform;
  /** Looks for an installed one where the person has chosen none. */
  find?(): Promise<FoundBlender | null>;
}

type State = BlenderStatus['state'];

export function createBlenderApp(deps: BlenderAppDeps): BlenderApp {
  const { settings, link, logger, release = addonRelease(), platform = process.platform, find = findBlender } = deps;
  // A switch that is stored as on still counts as off elsewhere than on Windows.
  const enabled = () => platform === 'win32' && settings.read().enabled;
  /** What the installed program has told of itself; an update or another choice makes it void. */
  let probed: { readonly program: FoundBlender; readonly identity: BlenderIdentity } | null = null;
  // The look that status has under way, shared by calls that come meanwhile.
  let asking: Promise<BlenderStatus> | null = null;
  // Grows with each call of setEnabled, on or off, so that connect can tell whether another came
  // after it.
  let switches = 0;

  // The switch is read when the answer is made, not when the look began. With verified false the
  // answer doesn't rest on a finished check of Blender.
  const told = (state: State, message: string, verified = true): BlenderStatus => ({
    state,
    enabled: enabled(),
    message,
    verified,
  });

  // A chosen program that is no longer there doesn't end the search: find gets its turn.
  async function installed(): Promise<FoundBlender | null> {
    const { executable } = settings.read();
    return (executable === null ? null : await blenderAt(executable)) ?? find();
  }

  async function probe(program: FoundBlender): Promise<void> {
    // Cleared before the start, so that a failed probe leaves nothing old behind for look to take
    // as current.
    probed = null;
    try {
      probed = { program, identity: await probeBlender(program.path) };
    } catch (error) {
      logger.warn(`Blender could not be checked: ${messageOf(error)}`);
    }
  }

  async function look(probing: boolean): Promise<BlenderStatus> {
    if (platform !== 'win32') return told('unavailable', 'Blender подключается к Orvanta только на Windows.', false);
    const state = await link.check();
    if (state.kind === 'connected') return ofRunning(state);
    const silence = silenceOf(state);
    // In these states a Blender is to be dealt with first, so they are answered without a search
    // for the installed program or a start of it.
    if (state.kind === 'several' || state.kind === 'busy' || state.kind === 'exposed') {
      return told('no_connection', silence);
    }
    const program = await installed();
    if (!program) return told('not_found', NOT_FOUND);
    if (probing) await probe(program);
    // Compared after the probe, so a fresh one counts here too. Without any probe the left side is
    // undefined and known is false.
    const known = probed?.program.path === program.path && probed.program.modifiedMs === program.modifiedMs;
    if (known && probed) return ofInstalled(probed.identity, silence);
    // A probe was just asked for and nothing is known, so it failed; probe itself only logs that.
    if (probing) return told('no_connection', PROBE_FAILED, false);
    return enabled() ? told('no_connection', silence, false) : told('not_checked', NOT_CHECKED, false);
  }

  function ofRunning({ identity: { version }, windows }: Extract<BlenderLinkState, { kind: 'connected' }>) {
    if (isTooOld(version)) return told('version_too_old', tooOld(version));
    if (!enabled()) return told('off', RUNS_BUT_OFF);
    return told('connected', `Blender подключён.${windows > 1 ? otherWindows(windows) : ''}`);
  }

  // The order is that in which a person has to act: version, add-on, online access, and the switch
  // last. A Blender that lacks the add-on and online access is told of the add-on first.
  function ofInstalled({ version, addon, online }: BlenderIdentity, silence: string): BlenderStatus {
    if (isTooOld(version)) return told('version_too_old', tooOld(version));
    if (!addon) {
      const missing = told('addon_missing', release ? addonMissing(enabled()) : INSTALL_BY_HAND);
      return release ? missing : { ...missing, installByHand: true };
    }
    if (!online) return told('online_access_needed', ONLINE_ACCESS_NEEDED);
    return enabled() ? told('no_connection', silence) : told('off', INSTALLED_BUT_OFF);
  }

  function status(): Promise<BlenderStatus> {
    // Cleared also when the look fails, since a kept rejection would be the answer to every later
    // call.
    asking ??= look(false).finally(() => {
      asking = null;
    });
    return asking;
  }

  async function install(): Promise<BlenderSwitch> {
    if (!release) return refusal(INSTALL_BY_HAND);
    const program = await installed();
    if (!program) return look(false);
    const outcome = await installAddon(program.path, release, logger);
    if (!outcome.ok) return outcome;
    // Probes anew, because what was remembered dates from before the installation.
    const found = await look(true);
    // Blender may end well and have installed nothing.
    return found.state === 'addon_missing' ? refusal(INSTALL_REFUSALS.run) : found;
  }

  async function connect(): Promise<BlenderSwitch> {
    // setEnabled has counted this call already, and nothing is awaited in between, so this is the
    // call's own number.
    const mine = switches;
    const found = await look(true);
    // Nothing here can be switched on, so the stored switch stays untouched.
    if (found.state === 'unavailable' || found.state === 'not_found' || found.state === 'version_too_old') return found;
    if (found.state === 'addon_missing') return install();
    // The person may have switched it off while Blender was looked at.
    if (switches === mine) settings.update({ enabled: true });
    // What has just been found out needs no second start of Blender.
    return look(!found.verified);
  }

  return {
    enabled,
    status,
    async setEnabled(on) {
      switches += 1;
      if (on) return connect();
      if (platform === 'win32') settings.update({ enabled: false });
      return status();
    },
    recheck: () => look(true),
    async chooseExecutable(path) {
      // Takes blender.exe and blender-launcher.exe in any case, as a whole name: 'myblender.exe'
      // fails. The name is checked first, so other files aren't looked at.
      const named = /(?:^|[\\/])blender(?:-launcher)?\.exe$/i.test(path);
      if (!named || !(await blenderAt(path))) return refusal('Это не программа Blender. Выберите файл blender.exe.');
      settings.update({ executable: path });
      return look(true);
    },
  };
}

/** The first whose add-on can be had. */
function isTooOld([major = 0, minor = 0]: readonly number[]): boolean {
  // 5.0.9 and 4.5.0 are too old, 5.1.0 and 6.0 are not. A missing number counts as 0, so a bare 5
  // is too old.
  return major < 5 || (major === 5 && minor < 1);
}

/**
 * The functions above read these texts only when they are called, after the module has loaded.
 * Among the texts the order counts: ADDON_MISSING must precede INSTALL_BY_HAND, which is built
 * from it.
 */
const NOT_CHECKED =
  'Blender установлен, но ещё не проверен. Нажмите «Проверить Blender»: Orvanta запустит его без окна и посмотрит версию и настройки.';
const NOT_FOUND =
  'Blender не найден на этом компьютере. Установите Blender 5.1 или новее с сайта blender.org. Если он стоит в другой папке или это портативная версия, укажите, где он лежит.';
const PROBE_FAILED = 'Не удалось проверить установленный Blender. Проверьте ещё раз или укажите другую установку.';
const ONLINE_ACCESS_NEEDED =
  'Дополнение не запускается, пока в Blender выключен онлайн-доступ. Откройте Edit → Preferences → System → Network, включите Allow Online Access и перезапустите Blender. Настройка действует на все дополнения Blender, не только на это.';
const INSTALLED_BUT_OFF =
  'Дополнение установлено. Нажмите «Подключить Blender», чтобы ассистент мог работать с Blender.';
const RUNS_BUT_OFF =
  'Blender запущен, дополнение работает. Нажмите «Подключить Blender», чтобы ассистент мог с ним работать.';
const ADDON_MISSING = `В Blender нет дополнения MCP от ${BLENDER_ADDON_MAKER}.`;
const INSTALL_BY_HAND = `${ADDON_MISSING} Эта сборка Orvanta не скачивает его сама: установите дополнение в Blender вручную, перезапустите Blender и нажмите «Проверить снова».`;

const tooOld = (version: readonly number[]) =>
  `Установлен Blender ${version.slice(0, 3).join('.')}, а нужен 5.1 или новее. Обновите Blender или укажите другую установку.`;

/**
 * Begins with a space because ofRunning appends it straight to another sentence.
 */
const otherWindows = (count: number) =>
  ` Открыто окон Blender: ${count}. Ассистент работает только с тем, где запущено дополнение; закройте лишние, чтобы не перепутать.`;

/** While Blender is switched on, the page offers to switch it off in place of the installation. */
function addonMissing(isEnabled: boolean): string {
  const press = isEnabled
    ? 'Нажмите «Отключить Blender», а затем «Установить дополнение»'
    : 'Нажмите «Установить дополнение»';
  return `${ADDON_MISSING} ${press}: Orvanta скачает его из репозитория ${BLENDER_ADDON_MAKER} и проверит контрольную сумму. Если Blender открыт, после установки перезапустите его.`;
}

/** Why the agent can't reach Blender now. */
function silenceOf(state: Exclude<BlenderLinkState, { kind: 'connected' }>): string {
  // Only the foreign state carries a program to name, so its text is built here. An unknown
  // program leaves the brackets out.
  if (state.kind !== 'foreign') return SILENCES[state.kind];
  const program = state.program === null ? '' : ` (${state.program})`;
  return `Порт ${BLENDER_PORT} занят другой программой${program}, и Orvanta ничего ей не отправляет. Закройте её и запустите Blender заново.`;
}

/**
 * One text for each state that is neither connected nor foreign; silenceOf looks it up by the
 * state's kind.
 */
const SILENCES = {
  absent: `Нет связи с Blender. Запустите Blender: дополнение включится само. Если Blender уже открыт, проверьте в настройках дополнения MCP, что сервер запущен на порту ${BLENDER_PORT}.`,
  several:
    'Открыто несколько окон Blender, и все они слушают один порт, поэтому нельзя понять, в каком окне сработает команда. Закройте лишние окна.',
  exposed:
    'Blender принимает команды не только с этого компьютера, но и по сети, поэтому Orvanta к нему не подключается. В настройках дополнения MCP укажите Host localhost и перезапустите Blender.',
  busy: 'Blender не отвечает: скорее всего, открыто диалоговое окно или идёт долгая операция. Закройте окно или дождитесь конца операции.',
  unverified: `Не удалось проверить, какая программа занимает порт ${BLENDER_PORT}, поэтому Orvanta не подключается к нему.`,
} as const;
