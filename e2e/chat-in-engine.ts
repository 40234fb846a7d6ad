import type { Page } from 'playwright';
import type { Bridge } from '../src/bridge/bridge.ts';

declare const orvanta: Bridge;

/** The latest chat, as the engine has it. */
export const chatInEngine = (page: Page) =>
  page.evaluate(async () => {
    const sessions = await orvanta.chat.listSessions();
    const latest = sessions.ok && sessions.value[0];
    if (!latest || latest.directory === null) throw new Error('The engine has no chat');
    const { id: sessionID, title, directory } = latest;
    const session = { sessionID, directory };
    const history = await orvanta.chat.loadMessages(session);
    if (!history.ok) throw new Error(history.reason);
    const messages = history.value.map(({ info: { role }, parts }) => ({
      role,
      text: parts.map(({ text = '' }) => text).join(''),
    }));
    const steps = history.value.map(({ parts }) => parts.filter(({ type }) => type === 'tool'));
    const questions = messages.filter(({ role }) => role === 'user').map(({ text }) => text);
    return {
      ...{ session, title, folder: directory, questions, lastText: messages.at(-1)?.text ?? '' },
      /** Of the latest step that made any. */
      calls: steps.findLast(({ length }) => length > 0) ?? [],
    };
  });
