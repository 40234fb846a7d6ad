/*
 * Joins the row tables of the channel modules and binds them to the desktop's channel hub.
 * `requestAnswers` makes answer functions of the rows, with failures answered in the chat group
 * and thrown in the others. `registerChannels` builds them once and puts the sender check in front
 * of each, and in front of the one-way messages too.
 */
import { IPC_CHANNELS, type RequestKey, type SendKey } from '../../bridge/channels.ts';
import type { MessageSender } from '../../platform/channel-hub.ts';
import type { App } from '../app.ts';
import { type AnswerRequest, answerRequests } from './answer-requests.ts';
import { applicationRows } from './application-channels.ts';
import { attachmentRows } from './attachment-channels.ts';
import { browserRows } from './browser-channels.ts';
import { chatRows } from './chat-channels.ts';
import { dashboardRows } from './dashboard-channels.ts';
import { filesRows } from './files-channels.ts';
import { programRows, sendRows } from './program-channels.ts';
import type { GroupRows } from './request-row.ts';
import { serverRows } from './server-channels.ts';
import { skillRows } from './skill-channels.ts';

/**
 * Typed as the whole chat group, so a chat channel without a row here is a type error.
 */
const CHAT_ROWS: GroupRows<'chat'> = {
  ...chatRows,
  ...skillRows,
  ...dashboardRows,
  ...attachmentRows,
};

/** Everything that the interface page may ask of the main process. */
export function requestAnswers(app: App): Readonly<Record<RequestKey, AnswerRequest>> {
  const otherRows = { ...serverRows, ...programRows, ...filesRows, ...applicationRows, ...browserRows };
  return { ...answerRequests(app, CHAT_ROWS, 'answered'), ...answerRequests(app, otherRows, 'thrown') };
}

/** Answers every channel of the table, but only to the interface's own top frame; `onAsked` is called each time. */
export function registerChannels(app: App, isTrusted: (sender: MessageSender) => boolean, onAsked = () => {}): void {
  const hub = app.desktop.channels;
  for (const [key, answer] of Object.entries(requestAnswers(app))) {
    const channel = IPC_CHANNELS[key as RequestKey];
    hub.handle(channel, async (argument, sender) => {
      // Thrown inside an async function, so the sender gets a rejection; neither `onAsked` nor the
      // row has run by then.
      if (!isTrusted(sender)) throw new Error(`Rejected ${channel} from an untrusted frame`);
      onAsked();
      return answer(argument);
    });
  }
  for (const [key, hear] of Object.entries(sendRows)) {
    hub.listen(IPC_CHANNELS[key as SendKey], (argument, sender) => {
      // Nobody waits for a send, so one from a foreign frame is dropped without an error.
      if (isTrusted(sender)) hear(app, argument);
    });
  }
}
