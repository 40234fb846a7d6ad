/*
 * Wires the services of the main process together and hands them out as one App. Many of them need
 * each other, so a service takes those created earlier as values and reaches later ones through
 * callbacks that name constants declared further down. Such a callback must not run while start is
 * still creating, or it throws on a constant that isn't set yet. Once all exist, the channels are
 * registered and the steps of the ending are listed, and only then do tray, window, updates and
 * reporting begin.
 */
import { hostname } from 'node:os';
import { dirname, join } from 'node:path';
import { zoomFactor } from '../platform/zoom-factor.ts';
import { success } from '../shared/result.ts';
import { AccountSeat } from './account/account-seat.ts';
import { type AccountSeating, createAccountSeating } from './account/account-seating.ts';
import { type AccountDevice, buildAccount } from './account/build-account.ts';
import { engineStart } from './account/engine-start.ts';
import { identifyOwner } from './account/session-owner.ts';
import type { App } from './app.ts';
import { createAskPerson } from './browser/ask-person.ts';
import { createBrowserTabs } from './browser/browser-tabs.ts';
import { createCursorBorder } from './browser/cursor-border.ts';
import { createDownloadSaver } from './browser/save-download.ts';
import { registerChannels } from './channels/register-channels.ts';
import { createWindowNotices } from './channels/window-notices.ts';
import { createDashboardExports } from './dashboards/dashboard-exports.ts';
import { DEVICE_ID_FILE_NAME } from './data-folder/check-data-folder.ts';
import { thisPerson } from './engine/paths/app-places.ts';
import { cachedHostNames } from './engine/paths/host-names.ts';
import { createFileDialogs } from './files/file-dialogs.ts';
import { createLibraryCopies } from './files/library-copies.ts';
import { createSaveDialog } from './files/save-dialog.ts';
import { saveFile } from './files/save-file.ts';
import { reportLostPage } from './lifetime/fatal-handlers.ts';
import { awaitFirstQuestion } from './lifetime/first-question.ts';
import { EMPTY_WINDOW, type Trouble, windowTrouble } from './lifetime/start-trouble.ts';
import { createLogger } from './log/create-logger.ts';
import { createBackgroundSink, LOGS_DIRECTORY_NAME } from './log/log-files.ts';
import { installApplicationMenu } from './menu/application-menu.ts';
import { createThemeSetting } from './menu/theme-setting.ts';
import { createOfficeAddins } from './office/addins/office-addins.ts';
import { createApplicationSwitches } from './office/applications/application-switches.ts';
import { createBlenderApp } from './office/blender/blender-app.ts';
import { BLENDER_PORT, createBlenderLink } from './office/blender/blender-link.ts';
import { createBlenderSettings } from './office/blender/blender-settings.ts';
import { blenderSocket } from './office/blender/blender-socket.ts';
import { blenderToolset } from './office/blender/blender-tools.ts';
import { windowsPortOwners } from './office/blender/port-owners.ts';
import { createScriptApprovals } from './office/blender/script-approvals.ts';
import { openDocumentHub } from './office/open-document-hub.ts';
import type { Base } from './prepare.ts';
import { openServerLink } from './server/connection/open-server-link.ts';
import { loadDeviceIdentity } from './server/device-identity.ts';
import type { DesktopEnv } from './settings/desktop-env.ts';
import { createUpdates } from './updates/create-updates.ts';
import { createAppTray } from './window/app-tray.ts';
import { createBackgroundHint } from './window/background-hint.ts';
import { createOpenOutside } from './window/external-link.ts';
import { hideOnClose } from './window/hide-on-close.ts';
import { createPrintPage } from './window/open-print-page.ts';
import { createProgramWindow } from './window/program-window.ts';
import { createPush } from './window/push-to-page.ts';
import { isOwnRendererFrame, rendererLocation } from './window/renderer-location.ts';

/**
 * What start can't take from the base; the tests give their own values here.
 */
export interface StartInputs {
  readonly env: DesktopEnv;
  /** The folder that holds the built interface page. */
  readonly interfaceFolder: string;
  readonly workArea: { readonly width: number; readonly height: number };
  /** Tells the person of a trouble by way of the system: the program has no window that could. */
  tellWithoutWindow(trouble: Trouble): Promise<void>;
}

/**
 * Creates every long-lived service, then sets them to work. Nothing in it waits: what the page asks and what the
 * services tell one another is heard only after the last line.
 */
export function start(base: Base, { env, interfaceFolder, workArea, tellWithoutWindow }: StartInputs): App {
  const { desktop, logger, settings, reporting, end } = base;
  const { application } = desktop;
  const { data: dataFolder, resources } = application.paths;
  const location = rendererLocation(env.rendererDevUrl);

  const tray = createAppTray({
    tray: desktop.tray,
    icon: join(resources, 'icon.png'),
    logger,
    // Wrapped in a function because window is declared below: naming window.reveal directly would
    // throw here.
    revealWindow: () => window.reveal(),
    quit: application.quit,
  });
  const openOutside = createOpenOutside({ opener: desktop.opener, logger });
  const window = createProgramWindow({
    desktop,
    settings,
    logger,
    location,
    interfaceFolder,
    workArea,
    openOutside,
    // A function, so that the state is read when it is asked for and not frozen at its value
    // during creation.
    isQuitting: () => end.isQuitting,
    giveUp(cause) {
      // At the end: whoever starts the program meanwhile waits for it, and then sees whether it works by now.
      end.add('word to the person', () => tellWithoutWindow(windowTrouble(cause)));
      // Comes second, so that the word to the person is already listed when the ending begins.
      application.quit();
    },
    onClose: hideOnClose({
      end,
      tray,
      onHidden: createBackgroundHint({ settings, tray, logger }).onWindowHidden,
      quit: application.quit,
    }),
    checkForUpdates: () => updates.checkOnFocus(),
    closeBrowserTab: () => push('browserShortcut', 'close-tab'),
    hideBrowserTabs: () => browserTabs.place(null, null),
    painted: (tabId, after, signal) => browserTabs.nextFrame(tabId, after, signal),
    // Does nothing when no account is seated. Being async, it turns even an immediate throw into a
    // rejection.
    discardTemporaryChats: async () => accounts.current()?.chat.discardTemporary(),
  });
  // Gets the lookup and not a window, since there may be none at the moment something is pushed.
  const push = createPush(window.current);
  const theme = createThemeSetting({
    store: settings,
    target: desktop.theme,
    // Must not be called by theme.apply() below: that runs while the menu is still being created,
    // and menu has no value yet.
    onChanged(choice) {
      menu.rebuild(choice);
      push('appThemeChanged', choice);
    },
  });
  const menu = installApplicationMenu({
    desktop,
    settings,
    logger,
    theme: theme.apply(),
    mainWindow: window.current,
    setTheme: theme.set,
    // The window comes forward first, as the command is meant for a page that may be hidden at the
    // time.
    deliver(command) {
      window.reveal();
      push('menuCommand', command);
    },
  });
  const fileDialogs = createFileDialogs({ desktop, logger, window: window.current });

  const serverLink = openServerLink({
    desktop,
    settings,
    env,
    logger,
    onLoginRequired() {
      window.reveal();
      accounts.park();
    },
    // The page hears of the new state first, then picture PDFs in the making are stopped, and the
    // seating acts on it last.
    onStateChanged(state) {
      push('authStateChanged', state);
      exports.picturePdfs.stopAll();
      seating.sessionChanged(state);
    },
    // The seating is built from this link, so the link can reach it only by a callback.
    leaveAccount: () => seating.leave(),
    onAddressChanged: () => updates.addressChanged(),
    revealWindow: window.reveal,
  });
  const updates = createUpdates({
    desktop,
    logger,
    // Asked anew each time, because the address can change while the program runs;
    // onAddressChanged above tells the updates when it does.
    serverAddress: () => serverLink.session().address(),
    prepareForInstall: end.prepareForInstall,
    onChanged: (state) => push('updateChanged', state),
  });

  const officeAddins = createOfficeAddins({ application });
  // One link serves both the Blender app and the toolset that the document hub offers.
  const blenderLink = createBlenderLink({ send: blenderSocket(BLENDER_PORT), owners: windowsPortOwners() });
  const blender = createBlenderApp({ settings: createBlenderSettings(settings), link: blenderLink, logger });
  // Shared between the Blender toolset, which reads it through the hub below, and the channels,
  // which reach it through the app.
  const scriptApprovals = createScriptApprovals();
  const applications = createApplicationSwitches({
    officeAddins,
    blender,
    // The hub needs applications.documentsOn and the switches need the hub. The callback breaks
    // the circle, and its result is not waited for.
    onSwitched: () => void documents.hub.noteSwitch(),
    logger,
  });
  const documents = openDocumentHub({
    dataFolder,
    version: application.version,
    documentsOn: applications.documentsOn,
    toolsets: [blenderToolset({ link: blenderLink, app: blender, approvals: scriptApprovals })],
  });
  // Two parts need this sink: the logger that takes the engine's output, and the ending, which has
  // its idle as a step.
  const engineLog = createBackgroundSink({ dir: join(dataFolder, LOGS_DIRECTORY_NAME), group: 'engine' });
  // Made once and used for each account that is built, since nothing in it depends on the user id.
  const device: AccountDevice = {
    identity: loadDeviceIdentity(join(dataFolder, DEVICE_ID_FILE_NAME), process.platform, hostname()),
    // A function, so that a later start of the engine works its inputs out again instead of
    // reusing those of an earlier one.
    engineStart: () => engineStart({ desktop, env, applications, reporting, logger }),
    engineOutput: createLogger('engine', engineLog),
    person: thisPerson(),
    hub: documents.hub,
    hostNames: cachedHostNames(),
  };
  const accounts: App['accounts'] = new AccountSeat({
    identify: () => identifyOwner(serverLink.session(), settings, logger),
    // Names app and browserTabs, both declared below, so no account may be built before they
    // exist. The seating is therefore asked for at the very end of start.
    build(userId) {
      const account = buildAccount({
        userId,
        device,
        application,
        settings,
        session: serverLink.session(),
        agentTabs: browserTabs.agent,
        // The notices are tied to this user id, while the logger comes from the account being
        // built.
        notices: (accountLogger) => createWindowNotices(app, userId, accountLogger),
        logger,
      });
      // Told before the seat receives the account, so reporting knows of it by the time others can
      // use it.
      reporting.accountSeated(account);
      return account;
    },
    warn: logger.warn,
  });
  const browserLogger = createLogger('browser');
  const downloads = createDownloadSaver({ desktop, saveFile, window: window.current, logger: browserLogger });
  const browserTabs = createBrowserTabs({
    dataFolder,
    // The seating takes these tabs as a value and is created after them, so its account is looked
    // up at the time of the call.
    accountId: () => seating.currentAccountId(),
    webPages: desktop.webPages,
    languages: [application.language(), 'ru', 'en'],
    askPerson: createAskPerson({
      dialogs: desktop.dialogs,
      window: window.current,
      whereToSave: downloads.save,
    }),
    notices: {
      threadChanged: (sessionID, thread) => push('browserThreadChanged', { sessionID, thread }),
      view: (tabId, news) => push('browserView', { tabId, news }),
      agentOpened: (sessionID) => push('browserAgentOpened', sessionID),
    },
    // The tabs have no converter of their own: this waits for a ready account and uses its chat
    // service. A success is reduced to the markdown text, a failure is passed on unchanged.
    async convertPdf(bytes, name, signal) {
      const { chat } = await accounts.ready();
      const text = await chat.convertDocument({ name, bytes }, signal);
      return text.ok ? success(text.value.markdown) : text;
    },
    logger: browserLogger,
  });
  const seating: AccountSeating = createAccountSeating({
    accounts,
    serverLink,
    reporting,
    browserTabs,
    logger,
  });
  const exports = createDashboardExports({
    save: createSaveDialog({ desktop, logger, window: window.current }),
    openPrintPage: createPrintPage({ desktop, location, interfaceFolder }),
    onPageGone: desktop.application.onPageGone,
    onPdfBegun: (savingId) => push('chatPicturePdfBegun', savingId),
    viewerFolder: join(dirname(interfaceFolder), 'export'),
    // Waits for the account on each call, so the data comes from whoever is seated then and not
    // from the account at creation.
    snapshots: async (...version) => (await accounts.ready()).datasetSnapshots(...version),
    logger,
  });

  const app: App = {
    desktop,
    logger,
    settings,
    reporting,
    window,
    push,
    menu,
    theme,
    updates,
    fileDialogs,
    libraryCopies: createLibraryCopies(join(dataFolder, 'opened-files')),
    exports,
    openOutside,
    serverLink,
    accounts,
    seating,
    deviceId: device.identity.id,
    browserTabs,
    cursorBorder: createCursorBorder({
      tabs: browserTabs,
      // Without a window the zoom level counts as 0.
      appZoom: () => zoomFactor(window.current()?.page.zoomLevel ?? 0),
      showInWindow: (at) => push('spiritArrive', at),
      logger: browserLogger,
    }),
    officeAddins,
    blender,
    scriptApprovals,
    applications,
    openDocuments: documents,
  };
  // The function returned here goes to the channels below, which can thereby report that the page
  // has asked something. The trouble is told by way of the system, since an empty window can't
  // show it.
  const questionAsked = awaitFirstQuestion(() => {
    // A page that stays silent because the program is ending is no trouble to report.
    if (end.isQuitting) return;
    logger.error('The window opened, but its page has asked nothing');
    void tellWithoutWindow(EMPTY_WINDOW);
  });
  // The check uses the same location that the window was created with, so the two can't drift
  // apart.
  registerChannels(app, (sender) => isOwnRendererFrame(sender, location), questionAsked);

  // The last one added ends first.
  end.add('engine log', engineLog.idle);
  // Read from the bottom up, the ending goes downloads, tray, updates, account, browser, document
  // drivers and engine log. The log is thus still there while the account's engine ends.
  end.add('document drivers', documents.stopListening);
  end.add('browser', browserTabs.dispose);
  // With its engine: one whose tools were gone would go on with the answer, and end it with a fault that is none.
  end.add('account', () => accounts.dispose());
  end.add('updates', updates.stop);
  end.add('tray', tray.stop);
  // A person who still waits for a file has the whole program.
  end.add('downloads', downloads.finish);
  // The account is looked up when the program ends, so the one seated by then is saved; with none
  // seated there is nothing to do.
  end.saveFirst(() => accounts.current()?.saveNow());
  end.saveFirst(browserTabs.saveNow);

  // The page is looked up when one is lost, and is null while there is no window.
  reportLostPage(application, () => window.current()?.page ?? null, { logger, reportFatal: reporting.reportFatal });
  tray.start();
  // Comes after the channels are registered and the ending is listed, so that the page finds its
  // answers and an early quit finds its steps.
  window.reveal();
  // A second start of the program brings the running one's window forward, also when closing had
  // hidden it.
  application.onSecondStart(window.reveal);
  application.onActivate(window.reveal);
  updates.start();
  // The session goes over as a function, so that reporting can ask for the one in force at the
  // time.
  reporting.start({ session: serverLink.session, accounts, deviceId: app.deviceId, window: window.current });
  // Not waited for, which keeps start synchronous.
  void applications.checkAtStart();
  logger.info(`Device identity ${app.deviceId} (${device.identity.platform})`);
  // Someone still signed in from an earlier run is seated at once; otherwise the seating hears of
  // a later sign-in through onStateChanged.
  if (serverLink.session().state().authenticated) void seating.seatAccount();
  return app;
}
