/*
 * Turns feed answers into an update state that listeners follow, and carries out the update on
 * request. The schedule runs check, which reads the feed and then lets the updater download the
 * version or prepares a link; the outcome goes back to the schedule. State is set only in change,
 * and forgetOffer withdraws an offer along with its link and the install-on-quit switch. Checks
 * and downloads look at their abort signal after waiting, so late results are dropped. Whether an
 * updater exists decides if apply installs or opens the link.
 */
import { CLIENT_VERSION_HEADER } from '../../contract/client-config.ts';
import type { Desktop } from '../../platform/desktop.ts';
import { createListeners, type Dispose } from '../../platform/listeners.ts';
import { compareVersions } from '../../shared/compare-versions.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { ServerAddress } from '../../shared/server-address.ts';
import type { UpdateOutcome, UpdateState } from '../../shared/update-state.ts';
import type { Logger } from '../log/logger.ts';
import { isOnOneHttpsHost } from './https-host.ts';
import { readUpdateFeed, type UpdateOffer } from './read-update-feed.ts';
import { type CheckOutcome, createUpdateSchedule } from './update-schedule.ts';

/** Finds newer versions at the organisation's server and brings them to the person. */
export interface UpdateController {
  start(): void;
  stop(): void;
  state(): UpdateState;
  subscribe(listener: (state: UpdateState) => void): Dispose;
  checkOnFocus(): void;
  /**
   * Call it once the address has changed: the old server's offer is dropped and the new server is
   * asked at once.
   */
  addressChanged(): void;
  /**
   * Takes the number of turns now running. Zero sets off an installation that was waiting for it.
   */
  setTurns(count: number): void;
  /**
   * Applies a ready update at once when no turn runs, otherwise marks it as waiting. Without a
   * ready update it does nothing.
   */
  applyWhenIdle(): void;
  apply(): Promise<UpdateOutcome>;
}

/** Installs new versions. Does nothing unasked, never goes back to an older version and fetches no second installer. */
export interface UpdaterPort {
  /** What the release folder offers this program; null when nothing. */
  check(
    feedBase: string,
    headers: Readonly<Record<string, string>>,
    signal: AbortSignal,
  ): Promise<{ readonly version: string; readonly links: readonly string[] } | null>;
  /** Fetches what the last check offered. */
  download(onProgress: (percent: number) => void, signal: AbortSignal): Promise<void>;
  /** Whether what was downloaded is installed when the program ends anyway. */
  setInstallOnQuit(on: boolean): void;
  /** Ends the program, installs without questions and starts the new version. Throws when that fails at once. */
  quitAndInstall(): void;
  /**
   * Also the way for errors that come after quitAndInstall has returned.
   */
  onError(listener: (error: unknown) => void): void;
}

interface UpdateControllerDeps {
  readonly desktop: Pick<Desktop, 'application' | 'opener'>;
  /** Null where nothing can install: there the person is given a link. */
  readonly updater: UpdaterPort | null;
  readonly logger: Logger;
  serverAddress(): ServerAddress | null;
  /** Ends every service, as quitting does; the updater then ends the program. */
  prepareForInstall(): Promise<void>;
  /**
   * The feed reader, platform and architecture default to the real ones of the running process.
   */
  readonly readFeed?: typeof readUpdateFeed;
  readonly platform?: NodeJS.Platform;
  readonly architecture?: string;
}

const NOTHING: UpdateState = { phase: 'none' };

export function createUpdateController(deps: UpdateControllerDeps): UpdateController {
  const { updater, logger, readFeed = readUpdateFeed, platform = process.platform, architecture = process.arch } = deps;
  const { application, opener } = deps.desktop;
  const { version } = application;
  const changes = createListeners<UpdateState>();
  // check reads variables declared further down, so it must not run before this function has got
  // past them.
  const schedule = createUpdateSchedule(check);
  let state = NOTHING;
  // Set by offerLink and cleared by forgetOffer, so it belongs to a ready state with delivery by
  // link.
  let link: string | null = null;
  let turns = 0;
  // True from the beginning of an installation until it fails. It stays true after quitAndInstall
  // returns, so that a late error still leads to a new start.
  let installing = false;

  function change(next: UpdateState): void {
    // Assigned before the listeners are told, so one that asks for the state sees the new value.
    state = next;
    changes.tell(next);
  }

  function forgetOffer(): void {
    link = null;
    updater?.setInstallOnQuit(false);
    if (state.phase !== 'none') change(NOTHING);
  }

  function unavailable(warning: string): CheckOutcome {
    logger.warn(warning);
    return 'unavailable';
  }

  async function check(signal: AbortSignal): Promise<CheckOutcome> {
    const address = deps.serverAddress();
    // Having no server yet isn't trouble, so the schedule gets no reason for its short retries.
    if (!address?.origin) return 'ok';
    if (!address.origin.startsWith('https:')) {
      logger.warn(`Update check skipped: the server origin ${address.origin} is not https`);
      return 'ok';
    }
    const answer = await readFeed(address, { version, platform }, signal);
    // A late answer must not touch the state at all, since by now it may belong to another
    // server's offer.
    if (signal.aborted) return 'ok';
    // An offer that is already shown survives trouble with the feed; only a definite answer
    // withdraws it.
    if (answer.kind === 'unavailable') return unavailable(`Update feed is unavailable: ${answer.reason}`);
    if (answer.kind === 'none') {
      forgetOffer();
      return 'ok';
    }
    const { offer } = answer;
    // 1 means newer and null not comparable. For a running 1.0.0, an offer of 1.0.0 or 1.0.0-rc.1
    // withdraws whatever was shown before.
    const order = compareVersions(offer.version, version);
    if (order === null) return unavailable(`Update feed announced an unreadable version: ${offer.version}`);
    if (order !== 1) {
      forgetOffer();
      return 'ok';
    }
    // What the person has asked to install is installed, even if something newer has come out since.
    if (state.phase === 'ready' && (state.waiting || state.version === offer.version)) return 'ok';
    // Also reached when an older offer is ready but not waiting: with 1.2.0 ready and 1.3.0
    // announced, 1.3.0 takes its place.
    return updater ? download(updater, offer, signal) : offerLink(offer);
  }

  function offerLink(offer: UpdateOffer): CheckOutcome {
    const found = downloadLink(offer, platform, architecture);
    if (!found) return unavailable('Update feed gave a download location that is not https');
    // Stored before the change is told, so a listener that applies at once finds the link.
    link = found;
    change({ phase: 'ready', version: offer.version, delivery: 'link', waiting: false });
    return 'ok';
  }

  async function download(port: UpdaterPort, announced: UpdateOffer, signal: AbortSignal): Promise<CheckOutcome> {
    const showProgress = (percent: number) => {
      // Drops progress that comes after an abort or after the state has moved on.
      if (signal.aborted || state.phase !== 'downloading') return;
      const shown = Math.min(100, Math.max(0, Math.round(percent)));
      // Compares the rounded value, so 41.7 followed by 42.3 is told once, as 42.
      if (shown !== state.percent) change({ ...state, percent: shown });
    };
    // Shown while the updater still looks for files. Unless the signal is aborted, each exit below
    // replaces this state.
    change({ phase: 'downloading', version: announced.version, percent: 0 });
    try {
      const offer = await port.check(announced.base, { [CLIENT_VERSION_HEADER]: version }, signal);
      if (signal.aborted) return 'ok';
      // The updater finds its files by itself, so they are checked here again; the check on the
      // feed's links doesn't cover them.
      if (offer && !isOnOneHttpsHost(offer.links)) {
        forgetOffer();
        return unavailable('Updater was offered files that are not https on one host; refusing');
      }
      // From here on the updater's version counts, not the announced one: it has to be newer too,
      // and it is the one shown as ready.
      if (!offer || compareVersions(offer.version, version) !== 1) {
        forgetOffer();
        return 'ok';
      }
      port.setInstallOnQuit(true);
      await port.download(showProgress, signal);
      if (!signal.aborted) change({ phase: 'ready', version: offer.version, delivery: 'install', waiting: false });
      return 'ok';
    } catch (error) {
      // No cleanup after an abort: addressChanged has already forgotten the offer, and doing it
      // again here could wipe out that of the next server.
      if (signal.aborted) return 'ok';
      forgetOffer();
      return unavailable(`Update download failed: ${messageOf(error)}`);
    }
  }

  async function apply(): Promise<UpdateOutcome> {
    if (state.phase !== 'ready') return refused('Обновление ещё не готово.');
    // Cleared first, so that a later report of zero turns doesn't apply the update a second time.
    if (state.waiting) change({ ...state, waiting: false });
    return updater ? install(updater) : openLink();
  }

  async function openLink(): Promise<UpdateOutcome> {
    if (!link) return refused('Не удалось определить ссылку на скачивание.');
    try {
      await opener.openAddress(link);
      return { ok: true };
    } catch (error) {
      logger.warn(`Update download link could not be opened: ${messageOf(error)}`);
      return refused('Не удалось открыть ссылку на скачивание.');
    }
  }

  async function install(port: UpdaterPort): Promise<UpdateOutcome> {
    // A repeated request counts as accepted and doesn't end the services twice.
    if (installing) return { ok: true };
    installing = true;
    try {
      // The services have to end before the updater ends the program. If this step fails,
      // quitAndInstall isn't reached and the program starts anew.
      await deps.prepareForInstall();
      port.quitAndInstall();
      return { ok: true };
    } catch (error) {
      logger.warn(`Update install failed: ${messageOf(error)}`);
      recover();
      return refused('Не удалось запустить установку обновления.');
    }
  }

  /** The services have ended by now: only a new start brings them back. */
  function recover(): void {
    // One failure may arrive both by onError and as an exception; the second call finds the flag
    // cleared and does nothing. Errors outside an installation, such as during a download, stop
    // here as well.
    if (!installing) return;
    installing = false;
    application.relaunch();
    application.quit();
  }

  updater?.onError((error) => {
    logger.warn(`Updater error: ${messageOf(error)}`);
    recover();
  });

  return {
    start: schedule.start,
    stop: schedule.stop,
    state: () => state,
    subscribe: changes.add,
    checkOnFocus: schedule.checkOnFocus,
    addressChanged() {
      // Comes first because a failed check keeps the current offer, which would leave the old
      // server's version standing.
      forgetOffer();
      schedule.checkAnew();
    },
    setTurns(count) {
      // Keeps the count whole and not below zero: -1 becomes 0 and 1.7 becomes 1.
      turns = Math.max(0, Math.trunc(count));
      if (turns === 0 && state.phase === 'ready' && state.waiting) void apply();
    },
    applyWhenIdle() {
      if (state.phase !== 'ready') return;
      if (turns === 0) void apply();
      else change({ ...state, waiting: true });
    },
    apply,
  };
}

function refused(message: string): UpdateOutcome {
  return { ok: false, message };
}

/** The file with which a person updates by hand; null unless it comes by https. */
function downloadLink(offer: UpdateOffer, platform: NodeJS.Platform, architecture: string): string | null {
  // A full installer address replaces the base, whereas a bare file name is placed in the base
  // folder.
  const link = new URL(fileToDownload(offer, platform, architecture), offer.base);
  return link.protocol === 'https:' ? link.href : null;
}

function fileToDownload({ version, installer }: UpdateOffer, platform: NodeJS.Platform, architecture: string): string {
  // The feed lists what installs itself there; the other systems' packages lie beside it.
  if (platform === 'win32') return installer;
  // Encoded so that a character such as a slash can't change the path of the link.
  const name = `Orvanta-${encodeURIComponent(version)}`;
  if (platform === 'darwin') return `${name}-${architecture}.dmg`;
  // 1.2.0 on arm64 ends in -1.2.0-aarch64.AppImage; any other architecture gets the x86_64 name.
  return `${name}-${architecture === 'arm64' ? 'aarch64' : 'x86_64'}.AppImage`;
}
