/*
 * Merges the handler groups of the channel modules into one object, split into requests, which are
 * answered, and sends, which are only heard. Each group builder is called once with the same app,
 * so the handlers close over it and share its state. Groups are spread in turn, and a later one
 * silently replaces an earlier handler of the same key, so keys have to stay distinct.
 */
import type { App } from '../app.ts';
import { adminHandlers } from './admin-channels.ts';
import { apiHandlers } from './api-channels.ts';
import { appHandlers } from './app-channels.ts';
import { authHandlers } from './auth-channels.ts';
import { blenderHandlers } from './blender-channels.ts';
import { browserHandlers } from './browser-channels.ts';
import { bugReportHandlers } from './bug-report-channels.ts';
import { chatHandlers } from './chat-channels.ts';
import { connectorHandlers } from './connector-channels.ts';
import { cursorHandlers } from './cursor-channels.ts';
import { filesHandlers } from './files-channels.ts';
import { logListeners } from './log-channels.ts';
import { officeHandlers } from './office-channels.ts';
import type { ChannelHandlers } from './register-channels.ts';
import { updateHandlers, updateListeners } from './update-channels.ts';
import { wordHandlers } from './word-channels.ts';

/** Everything that the interface page may ask of the main process or tell it. */
export function createHandlers(app: App): ChannelHandlers {
  return {
    requests: {
      ...authHandlers(app),
      ...apiHandlers(app),
      ...adminHandlers(app),
      ...chatHandlers(app),
      ...filesHandlers(app),
      ...connectorHandlers(app),
      ...appHandlers(app),
      ...updateHandlers(app),
      ...bugReportHandlers(app),
      ...wordHandlers(app),
      ...officeHandlers(app),
      ...blenderHandlers(app),
      ...browserHandlers(app),
      ...cursorHandlers(app),
    },
    sends: {
      ...updateListeners(app),
      ...logListeners(app),
      // The menu is looked up at each message and not when the table is built; without one the
      // message is dropped.
      menuPopup: (anchor) => app.menu?.popUp(anchor),
    },
  };
}
