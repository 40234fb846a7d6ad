import { join } from 'node:path';
import { IPC_CHANNELS, type Payload, type PushKey } from '../bridge/channels.ts';
import type { Desktop } from '../platform/desktop.ts';
import type { Window } from '../platform/window.ts';
import type { ServerAddress } from '../shared/server-address.ts';
import type { SessionState } from '../shared/session-state.ts';
import { type AccountBlock, createAccountBlock } from './server/account-block.ts';
import { AccountSeat } from './server/account-seat.ts';
import { identifyAccount } from './server/identify-account.ts';
import { openSession } from './server/open-session.ts';
import { createAccountSeating } from './shell/account/account-seating.ts';
import { authHandlers } from './shell/channels/auth-channels.ts';
import { chatHandlers } from './shell/channels/chat-channels.ts';
import { registerChannels } from './shell/channels/register-channels.ts';
import { withoutAccount } from './shell/channels/without-account.ts';
import { accountPaths } from './shell/data-folder/account-paths.ts';
import { quitByShortcut } from './shell/lifetime/quit-shortcut.ts';
import { shutDownOnQuit } from './shell/lifetime/shut-down-on-quit.ts';
import { createLogger, withFields } from './shell/log/create-logger.ts';
import type { Logger } from './shell/log/logger.ts';
import { recordFromRenderer } from './shell/log/renderer-record.ts';
import { createMainWindow } from './shell/window/main-window.ts';
import { isRendererDocument } from './shell/window/renderer-location.ts';
import { keepWindowOnClose, revealWindow } from './shell/window/window-lifetime.ts';

export interface StartInputs {
  readonly desktop: Desktop;
  readonly logger: Logger;
  readonly server: ServerAddress;
  readonly serverLocked: boolean;
  readonly engineExecutable: string;
  readonly interfaceFolder: string;
  readonly workArea: { readonly width: number; readonly height: number };
}

/** Creates every long-lived service, in the order in which they need one another. */
export function start(inputs: StartInputs): Window {
  const { desktop, logger, server } = inputs;
  const dataFolder = desktop.application.paths.data;
  const app: { window: Window | null } = { window: null };
  const push = <Key extends PushKey>(key: Key, payload: Payload<Key>) =>
    app.window?.page.push(IPC_CHANNELS[key], payload);

  const session = openSession({
    address: server,
    addressLocked: inputs.serverLocked,
    tokenFile: join(dataFolder, 'session-token.bin'),
    encryption: desktop.secrets,
    logger,
    onLoginRequired() {
      accounts.park();
      if (app.window) revealWindow(app.window);
    },
    onStateChanged(state: SessionState) {
      push('authStateChanged', state);
      if (state.authenticated) void seating.seatAccount();
    },
  });

  const accounts = new AccountSeat<AccountBlock>({
    identify: () => identifyAccount(session),
    build: (userId) =>
      createAccountBlock({
        userId,
        paths: accountPaths(dataFolder, userId),
        session,
        engineExecutable: inputs.engineExecutable,
        notices: {
          engineState: (state) => push('chatEngineStateChanged', state),
          engineEvent: (event) => push('chatEngineEvent', event),
          engineResumed: () => push('chatEngineResumed', undefined),
        },
        logger: withFields(logger, { account: userId }),
      }),
    warn: (message) => logger.warn(message),
  });
  const seating = createAccountSeating({ accounts, session: () => session, logger });

  const rendererLogger = createLogger('renderer');
  registerChannels({
    hub: desktop.channels,
    requests: { ...authHandlers({ session, accounts }), ...chatHandlers(accounts) },
    sends: { logRecord: (record) => recordFromRenderer(record, rendererLogger) },
    isTrusted: ({ topFrame, frameAddress }) => topFrame && isRendererDocument(frameAddress),
    withoutAccount: (key) => withoutAccount(key, session.state().authenticated),
  });

  quitByShortcut(desktop.application);
  const window = createMainWindow({ ...inputs, logger });
  app.window = window;
  keepWindowOnClose(desktop.application, window);
  shutDownOnQuit(desktop.application, [{ name: 'account', run: () => accounts.dispose() }], logger);
  desktop.application.onSecondStart(() => revealWindow(window));
  desktop.application.onActivate(() => revealWindow(window));

  if (session.state().authenticated) void seating.seatAccount();
  return window;
}
