/*
 * Builds the object through which the interface page reaches the main process, with its methods
 * grouped by subject. Each method is bound to one channel key when the object is made, and the key
 * decides its types. A request shapes its argument, passes it to the transport and returns a
 * promise; a send goes the same way without an answer; a subscription takes a listener and returns
 * a function that ends it. The chat and browser groups come from their own factories, which share
 * the same method builders.
 */
import type { PageTransport } from '../platform/page/page-transport.ts';
import { isMenuCommand } from '../shared/menu-commands.ts';
import { readThemeChoice, type ThemeChoice } from '../shared/theme.ts';
import { createBrowserBridge } from './browser-bridge.ts';
import { createChannelMethods, isText } from './channel-methods.ts';
import type { Argument } from './channels.ts';
import { createChatBridge } from './chat-bridge.ts';
import { each, ifGiven, number, onlyTrue, record, text, unchanged } from './coercions.ts';

/**
 * The channel names spell out their own 'orvanta:' prefix and don't derive from this constant, so
 * changing it leaves them as they are.
 */
export const BRIDGE_GLOBAL = 'orvanta';

/** The page's only way to the main process: one fixed method a channel, arguments brought into shape before sending. */
export function createBridge(transport: PageTransport) {
  // Kept whole as well as taken apart below, because the chat and browser factories receive the
  // complete set.
  const methods = createChannelMethods(transport);
  const { request, send, subscription } = methods;
  // Made once here because the channel takes a single record, while the page's method takes two
  // separate arguments.
  const submitKey = request('connectorSubmitKey', record({ id: text, values: unchanged }));
  const setOfficeEnabled = request('officeSetEnabled', record({ application: unchanged, enabled: onlyTrue }));
  // No test of the payload is given, so whatever arrives passes; the wrapper in `app` reads the
  // choice before a listener sees it.
  const onThemeChanged = subscription('appThemeChanged');

  // The zoom function is handed to the browser group detached from the transport, so it must work
  // without `this`. In `log.record`, a level other than 'warn' is sent as 'error': 'info' would
  // arrive as 'error'.
  return {
    auth: {
      login: request('authLogin', record({ email: text, password: text })),
      signInScreen: request('authSignInScreen'),
      signInWithBrowser: request('authSignInWithBrowser'),
      cancelBrowserSignIn: request('authCancelBrowserSignIn'),
      logout: request('authLogout'),
      state: request('authState'),
      setServerAddress: request('authSetServerAddress', text),
      checkServer: request('authCheckServer'),
      recentServers: request('authRecentServers'),
      notedEmail: request('authNotedEmail'),
      noteEmail: send('authNoteEmail', text),
      onStateChanged: subscription('authStateChanged'),
    },
    api: { request: request('apiRequest', text) },
    admin: {
      request: request(
        'adminRequest',
        record({ operation: text, params: unchanged, query: unchanged, body: unchanged, bytes: unchanged }),
      ),
      savePreset: request('adminSavePreset', record({ name: text, text })),
    },
    chat: createChatBridge(methods),
    files: {
      list: request('filesList', unchanged),
      usage: request('filesUsage', text),
      save: request('filesSave', text),
      remove: request('filesDelete', record({ fileId: text, mode: text })),
      restore: request('filesRestore', text),
      replace: request('filesReplace', text),
      content: request('filesContent', text),
      open: request('filesOpen', text),
      reveal: request('filesReveal', text),
      unlink: request('filesUnlink', record({ fileId: text, threadId: text })),
      onLinked: subscription('filesLinked', isText),
    },
    connectors: {
      connect: request('connectorConnect', text),
      disconnect: request('connectorDisconnect', text),
      // Joins both arguments into the one record that the channel carries: an id 'a' with values v
      // is passed on as { id: 'a', values: v }.
      submitKey: (id: string, values: Argument<'connectorSubmitKey'>['values']) => submitKey({ id, values }),
    },
    app: {
      info: request('appInfo'),
      releaseHistory: request('appReleaseHistory'),
      lastSeenRelease: request('appLastSeenRelease'),
      markReleasesSeen: request('appMarkReleasesSeen'),
      theme: request('appTheme'),
      setTheme: request('appSetTheme', text),
      // Returns what the inner subscription returns, so the page can still unsubscribe; a block
      // body without `return` would lose that.
      onThemeChanged: (listener: (choice: ThemeChoice) => void) =>
        onThemeChanged((choice) => listener(readThemeChoice(choice))),
    },
    update: {
      state: request('updateState'),
      apply: request('updateApply'),
      applyWhenIdle: request('updateApplyWhenIdle'),
      reportTurns: send('updateTurns', number),
      onChanged: subscription('updateChanged'),
    },
    log: {
      record: send(
        'logRecord',
        record({ level: (level) => (level === 'warn' ? 'warn' : 'error'), message: text, fields: unchanged }),
      ),
    },
    bugReport: {
      submit: request(
        'bugReportSubmit',
        record({ message: ifGiven(text), kind: text, images: each(record({ mime: text, bytes: unchanged })) }),
      ),
      saveToFile: request('bugReportSave'),
    },
    word: {
      status: request('wordStatus'),
      setEnabled: request('wordSetEnabled', onlyTrue),
    },
    office: {
      status: request('officeStatus', unchanged),
      // Borrows the argument type of `officeStatus`, so both methods name an application in the
      // same way.
      setEnabled: (application: Argument<'officeStatus'>, enabled: boolean) =>
        setOfficeEnabled({ application, enabled }),
      goToCell: request('officeGoToCell', unchanged),
    },
    blender: {
      status: request('blenderStatus'),
      setEnabled: request('blenderSetEnabled', onlyTrue),
      recheck: request('blenderRecheck'),
      chooseExecutable: request('blenderChooseExecutable'),
    },
    browser: createBrowserBridge(methods, transport.zoomFactor),
    spirit: {
      frame: request('spiritFrame'),
      cross: request('spiritCross', record({ x: number, y: number })),
      onArrive: subscription('spiritArrive'),
    },
    menu: {
      popup: send('menuPopup', unchanged),
      onCommand: subscription('menuCommand', isMenuCommand),
    },
  };
}

/**
 * Inferred from the returned object, so a method added above appears here without a second
 * declaration.
 */
export type Bridge = ReturnType<typeof createBridge>;
