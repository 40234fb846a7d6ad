/*
 * Sends tool calls over HTTP to a token endpoint with a working scheduler behind it, and checks
 * the answers that the model would read. The time stands still and the store, the turn and the
 * note to the chat are stubs, so ids and worded times are predictable. Each test opens a route of
 * its own that starts without tasks.
 */
import { expect, onTestFinished, test } from 'vitest';
import { TOKEN_SECRET_HEADER } from '../../../loopback/loopback-endpoint.ts';
import { createTestLog } from '../../../server/test-log.ts';
import { realClock } from '../../../time/clock.ts';
import { startTokenEndpoint } from '../../../tools/endpoint/start-token-endpoint.ts';
import { createScheduler } from '../scheduler/scheduler.ts';
import { createTasksRoute } from './tasks-route.ts';

/**
 * A Tuesday evening: a bare 18:00 has passed and falls on the next day, and the weekday cron runs
 * tomorrow morning.
 */
const NOW = new Date('2025-03-04T19:00').getTime();

async function openRoute() {
  const clock = { ...realClock, now: () => NOW };
  let made = 0;
  const scheduler = createScheduler({
    store: { load: () => [], save() {} },
    clock,
    startTurn: async () => ({ ok: true }),
    noteToChat: async () => true,
    // Counted ids let the expected texts name task-1 and task-2.
    newId: () => `task-${++made}`,
    logger: createTestLog().logger,
  });
  scheduler.start();
  // Registered before the endpoint starts, so the scheduler is disposed of even when that start
  // fails.
  onTestFinished(scheduler.dispose);
  const endpoint = await startTokenEndpoint({
    tasks: createTasksRoute({ scheduler, clock, isTemporary: (sessionID) => sessionID === 'temporary' }),
    getToken: () => null,
    gatewayUrl: 'http://127.0.0.1:9/',
  });
  onTestFinished(() => endpoint.close());
  const post = async (body: unknown) => {
    const headers = { [TOKEN_SECRET_HEADER]: endpoint.browserSecret };
    const answer = await fetch(endpoint.tasksUrl, { method: 'POST', headers, body: JSON.stringify(body) });
    return [answer.status, await answer.text()];
  };
  const chat = { sessionID: 'chat', directory: '/chats/one', model: 'a-model' };
  // Gives the plain text of a success but an object for a refusal, so that one can't pass for the
  // other. The last parameter overrides fields of the call itself, such as its session or model.
  const call = async (tool: string, args: unknown, more = {}) => {
    const [, answer] = await post({ ...chat, tool: `deferred_task_${tool}`, args, ...more });
    const { output, error } = JSON.parse(String(answer));
    return output ?? { error };
  };
  return { scheduler, post, call };
}

const task = { title: 'Сводка', prompt: 'Собери сводку' };

test.each([
  [{ inMinutes: 1 }, 'Задача «Сводка» поставлена: сработает через 1 минуту (id task-1).'],
  [{ time: '18:00' }, 'Задача «Сводка» поставлена: сработает завтра в 18:00 (id task-1).'],
  [{ time: '9:00', date: '2025-05-09' }, 'Задача «Сводка» поставлена: сработает 9 мая в 09:00 (id task-1).'],
  [
    { everyMinutes: 5 },
    'Регулярная задача «Сводка» поставлена: каждые 5 минут, ближайший раз через 5 минут (id task-1). Действует 7 дней, потом истекает.',
  ],
  [
    { cron: '0 9 * * 1-5' },
    'Регулярная задача «Сводка» поставлена: по будням в 9:00, ближайший раз завтра в 09:00 (id task-1). Действует 7 дней, потом истекает.',
  ],
])('a task for %o is confirmed with its time', async (when, output) => {
  const { scheduler, call } = await openRoute();
  expect(await call('create', { ...task, ...when })).toBe(output);
  // Session, directory and model come from the call around the arguments, not from the arguments.
  expect(scheduler.list()).toMatchObject([{ ...task, sessionID: 'chat', directory: '/chats/one', modelID: 'a-model' }]);
});

test('a task that can not be made is refused with what the model can do about it', async () => {
  const { scheduler, call } = await openRoute();
  const oneOf = 'Give exactly one of inMinutes, time, cron or everyMinutes';
  // Arguments, expected error, and changes to the call itself. A null counts as given: beside
  // inMinutes it makes two choices, while everyMinutes: null is one choice of the wrong type.
  const refused: [object, string, object?][] = [
    [{ date: '2025-05-09' }, oneOf],
    [{ inMinutes: 5, cron: '* * * * *' }, oneOf],
    [{ inMinutes: 5, time: null }, oneOf],
    [{ inMinutes: '5' }, 'inMinutes must be a number'],
    [{ everyMinutes: null }, 'everyMinutes must be a number'],
    [{ cron: 5 }, 'cron must be a string'],
    [{ time: 18 }, 'time must be a string like 18:00'],
    [{ time: '25:00' }, 'time must be HH:MM and date YYYY-MM-DD'],
    [{ time: '18:00', date: '2025-03-04' }, 'That moment has already passed'],
    [{ inMinutes: 5, title: 5 }, 'title and prompt must be strings'],
    [{ inMinutes: 5 }, 'Orvanta could not tell which model this chat uses. Try again in a moment.', { model: '' }],
    [
      { inMinutes: 5 },
      'This chat is temporary, and scheduled tasks never run in such a chat. Tell the person, and offer to set the task up in an ordinary chat.',
      { sessionID: 'temporary' },
    ],
  ];
  for (const [args, error, more] of refused) {
    // The arguments stand on both sides so that a failure shows which case it was.
    expect([args, await call('create', { ...task, ...args }, more)]).toEqual([args, { error }]);
  }
  // No refused call may leave a task behind.
  expect(scheduler.list()).toEqual([]);
});

test('a chat lists and deletes its own tasks only', async () => {
  const { call } = await openRoute();
  const other = { sessionID: 'other' };
  await call('create', { ...task, inMinutes: 30 });
  await call('create', { ...task, title: 'Проверка', everyMinutes: 60 });
  // Both are measured from 19:00: 30 minutes ahead is told as time left, a full hour ahead by the
  // clock, 20:00.
  expect(await call('list', {})).toBe(
    'task-1 — «Сводка» — сработает через 30 минут\ntask-2 — «Проверка» — каждый час, следующий раз сегодня в 20:00',
  );
  expect(await call('list', {}, other)).toBe('В этом чате нет отложенных задач.');
  // The task exists, but not for this chat. It has to survive this call, since its own chat
  // deletes it below.
  expect(await call('delete', { id: 'task-1' }, other)).toEqual({ error: 'There is no such task in this chat' });
  // An array is no record, so the schema replaces it with empty arguments, and the id is found
  // missing.
  expect(await call('delete', ['task-1'])).toEqual({ error: 'id must be a string' });
  expect(await call('delete', { id: 'task-1' })).toBe('Задача удалена.');
  expect(await call('list', {})).not.toContain('task-1');
});

test('a call that can not be read is refused', async () => {
  const { post, call } = await openRoute();
  const readable = { sessionID: 'chat', directory: '/chats/one', tool: 'deferred_task_list' };
  // Model and arguments are left out here, and the call is still readable: the schema has a
  // fallback for both.
  expect(await post(readable)).toEqual([200, '{"output":"В этом чате нет отложенных задач."}']);
  expect(await post({ ...readable, directory: '' })).toEqual([400, '{"error":"invalid_tasks_call"}']);
  // The id alone is as long as the limit for the whole body, so the JSON around it takes the call
  // over.
  expect(await post({ ...readable, args: { id: 'a'.repeat(32_768) } })).toEqual([413, '']);
  // This body is readable, unlike the two before it, so the refusal comes as an error that the
  // model can read.
  expect(await call('pause', {})).toEqual({ error: 'Unknown tool' });
});
