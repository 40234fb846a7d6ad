/*
 * Checks what the notices made for one account do to the window and the page, and what they hold
 * back once another person is seated. `createNotices` makes them for 'anna' and collects pushes,
 * window reveals, opened chats and fatal failures in arrays. Setting `seated.userId` plays the
 * part of somebody else signing in.
 */
import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { createLogger } from '../log/create-logger.ts';
import { createWindowNotices } from './window-notices.ts';

function createNotices() {
  const desktop = createFakeDesktop();
  const pushed: unknown[][] = [];
  const log: string[] = [];
  const asked: string[] = [];
  const failures: string[] = [];
  // One object stands behind both `current` and `active`, so a change of its `userId` is seen by
  // notices that already exist.
  const seated = { userId: 'anna' };
  const app = {
    accounts: { current: () => seated, active: () => seated },
    desktop,
    push: (key: string, payload: unknown) => void pushed.push([key, payload]),
    reporting: { reportFatal: (_: string, { message }: Error) => void failures.push(message) },
    window: { reveal: () => void asked.push('window') },
    seating: { askForTask: (_: string, sessionID: string) => void asked.push(sessionID) },
  };
  const logger = createLogger('test', (line) => log.push(line));
  const notices = createWindowNotices(app as never, 'anna', logger);
  return { notices, desktop, pushed, log, asked, failures, seated };
}

test('a click on a task notification opens the chat, unless another person is there by now', () => {
  const { notices, desktop, pushed, asked, seated } = createNotices();
  notices.systemTaskNotice({
    kind: 'failed',
    sessionID: 'chat',
    taskId: 'task',
    heading: 'Задача',
    text: 'Не удалось',
  });
  // Changed between the showing and the click, because it is at the click that the seated person
  // counts.
  seated.userId = 'boris';
  desktop.shownNotifications[0]?.onClick?.();
  // The window comes forward all the same, but the chat is not opened for 'boris'.
  expect([asked, pushed]).toEqual([['window'], []]);
  seated.userId = 'anna';
  desktop.shownNotifications[0]?.onClick?.();
  // The arrays still hold the first click, hence 'window' twice; the second click adds the chat
  // and the push.
  expect([asked, pushed]).toEqual([['window', 'window', 'chat'], [['chatTaskOpen', undefined]]]);
});

test('a fatal engine is reported, and the window learns no more than status and reason', () => {
  const { notices, pushed, failures } = createNotices();
  notices.engineState({ status: 'fatal', reason: 'broken', generation: 3 });
  expect(failures).toEqual(['Engine entered a fatal state: broken']);
  // `generation` went in with the state and is missing here, so it is not passed to the page.
  expect(pushed).toEqual([['chatEngineStateChanged', { status: 'fatal', reason: 'broken' }]]);
});

test('what fails because the person has left brings up neither the window nor a notice', () => {
  const { notices, pushed, asked, seated } = createNotices();
  const lost = { kind: 'box-lost', title: 'Сервер не отвечает', body: '' } as const;
  // The loop assigns straight to the property: 'boris' is seated in the first round, 'anna' in the
  // second.
  for (seated.userId of ['boris', 'anna']) {
    notices.unauthorized();
    notices.stateNotice(lost);
  }
  // One reveal and one push; if both rounds had acted, there would be two of each.
  expect([asked, pushed]).toEqual([['window'], [['chatStateNotice', lost]]]);
});

test('what the agent of somebody who has left still reads is not taken for the reads of the next person', () => {
  const { notices, pushed, seated } = createNotices();
  const snapshot = { revision: 5, everyThread: false, threads: {} };
  for (seated.userId of ['boris', 'anna']) notices.browserReads(snapshot);
  // The snapshot is the same in both rounds, so the single push depends on who is seated and not
  // on its content.
  expect(pushed).toEqual([['browserReadsChanged', snapshot]]);
});
