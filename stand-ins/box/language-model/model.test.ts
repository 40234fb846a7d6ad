/*
 * Asks the model over HTTP and checks what comes back in the stream. Each test opens a box through
 * one helper, whose ask function posts a conversation and folds the streamed chunks into a single
 * record of text, reasoning, calls and usage. A later step of a chat is tested by building the
 * messages that would have led to it. One test puts a server of its own behind the box, and the
 * last changes how the box answers by what is said in the chat.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type AnyJson, openTestBox } from '../open-test-box.ts';

interface Heard {
  readonly status: number;
  readonly text: string;
  readonly reasoning: string;
  readonly calls: readonly { name: string; args: unknown }[];
  readonly finish: string | null;
  readonly usage: AnyJson;
  readonly raw: string;
}

async function openModel(options?: Parameters<typeof openTestBox>[0]) {
  const opened = await openTestBox(options);
  const token = await opened.tokenOf('member');
  // A string stands for a conversation of one message. The fields of more come last and so
  // override the defaults, such as the tools or the model.
  const ask = async (messages: string | readonly object[], more: object = {}): Promise<Heard> => {
    const answer = await fetch(`${opened.box.origin}/v1/inference/chat/completions`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify({
        model: 'practice',
        stream: true,
        tools: TOOLS,
        messages: typeof messages === 'string' ? [{ role: 'user', content: messages }] : messages,
        ...more,
      }),
    });
    return heard(answer.status, await answer.text());
  };
  return { ...opened, token, ask };
}

const TOOLS = ['read', 'write', 'question', 'task', 'todowrite', 'run_python', 'deferred_task_create'].map((name) => ({
  type: 'function',
  function: { name, parameters: { type: 'object' } },
}));

function heard(status: number, raw: string): Heard {
  // Takes only data lines that begin with a brace, which leaves out an error body sent as plain
  // JSON. A refusal therefore gives no chunks, empty text, no calls and a null finish.
  const chunks: AnyJson[] = [...raw.matchAll(/^data: (\{.*)$/gm)].map(([, data]) => JSON.parse(data!));
  const choices = chunks.flatMap((chunk) => chunk.choices ?? []);
  const calls: { name: string; args: string }[] = [];
  // A call may come in pieces: the first one with its index brings the name, and the arguments are
  // joined in order of arrival. They are parsed only after the last piece, since a part of them
  // need not be valid JSON.
  for (const { index, function: part } of choices.flatMap(({ delta }) => delta.tool_calls ?? [])) {
    calls[index] ??= { name: part.name, args: '' };
    calls[index].args += part.arguments;
  }
  const joined = (field: string) => choices.map(({ delta }) => delta[field] ?? '').join('');
  return {
    status,
    raw,
    text: joined('content'),
    reasoning: joined('reasoning_content'),
    calls: calls.map(({ name, args }) => ({ name, args: JSON.parse(args) })),
    finish: choices.at(-1)?.finish_reason ?? null,
    usage: chunks.at(-1)?.usage,
  };
}

/** The conversation after these calls came back. */
const withResults = (asked: string, calls: readonly { name: string }[], results: readonly string[]) => [
  { role: 'user', content: asked },
  ...calls.flatMap(({ name }, index) => [
    { role: 'assistant', content: null, tool_calls: [{ id: `${index}`, function: { name, arguments: '{}' } }] },
    { role: 'tool', tool_call_id: `${index}`, content: results[index] },
  ]),
];

test('what a person writes decides what the model does', async () => {
  const { ask } = await openModel({ settings: { wordMs: 0 } });
  // Each object lists only what matters for its words. The letter holds $& because String.replace
  // would expand it in a replacement text. One read call has a brace and an escaped quote inside
  // its string, so its arguments do not end at the first closing brace. Words inside an attached
  // document must not start a call.
  const cases: [string, object][] = [
    ['Привет', { text: expect.stringMatching(/^Привет!/), finish: 'stop' }],
    ['Кто ты такой?', { text: expect.stringContaining('пробная модель') }],
    ['Большое спасибо, Анна!', { text: expect.stringMatching(/^Пожалуйста/) }],
    [
      'Составь письмо клиенту о $& переносе.',
      { text: expect.stringContaining('«Составь письмо клиенту о $& переносе»') },
    ],
    ['Ошибка в договоре, исправь', { text: expect.stringMatching(/^Понятно/) }],
    ['ДЛИННО, 12 слов', { text: expect.stringMatching(/^(\S+\s+){12}$/) }],
    ['Подумайте, пожалуйста!', { reasoning: expect.stringContaining('важно'), text: expect.stringContaining('вывод') }],
    ['ошибка №429', { status: 429 }],
    ['Ошибка 403.', { status: 403, raw: '{"error":"forbidden"}' }],
    ['Покажи таблицу', { text: expect.stringContaining('|--:|') }],
    ['Пожалуйста, нарисуй схему', { text: expect.stringContaining('```mermaid') }],
    ['картинка!', { text: expect.stringMatching(/!\[.+]\(data:image\/png;base64,iVBOR/) }],
    ['формула', { text: expect.stringContaining('$$') }],
    ['Код', { text: expect.stringContaining('```python') }],
    [
      'Спроси меня',
      { calls: [{ name: 'question', args: { questions: [expect.objectContaining({ header: 'Отчёт' })] } }] },
    ],
    [
      'Напомни мне через 2 часа позвонить клиенту, пожалуйста.',
      {
        calls: [
          {
            name: 'deferred_task_create',
            args: expect.objectContaining({ title: 'Позвонить клиенту', inMinutes: 120 }),
          },
        ],
      },
    ],
    [
      'каждое утро проверяй почту',
      {
        calls: [
          {
            name: 'deferred_task_create',
            args: expect.objectContaining({ title: 'Проверяй почту', cron: '0 9 * * *' }),
          },
        ],
      },
    ],
    ['Напомни о встрече', { calls: [], text: expect.stringMatching(/^Когда напомнить/) }],
    ['Каждое утро у нас планёрка', { calls: [], text: expect.stringMatching(/^Понятно/) }],
    ['Сработала отложенная задача «Позвонить».\n\nНапоминание: Позвонить', { text: 'Напоминаю: Позвонить.' }],
    [
      'Подзадача — вызови read {}',
      { calls: [{ name: 'task', args: expect.objectContaining({ prompt: 'вызови read {}' }) }] },
    ],
    [
      'Вызови read {"filePath":\n "}\\".md"}\nи всё',
      { calls: [{ name: 'read', args: { filePath: '}".md' } }], finish: 'tool_calls' },
    ],
    ['вызови `read` {“filePath”: “a.md”}', { calls: [{ name: 'read', args: { filePath: 'a.md' } }] }],
    ['вызови read {"filePath": a}', { calls: [], text: expect.stringContaining('JSON') }],
    [
      'вызови всё вместе\nвызови read\nвызови write {"a":1}',
      {
        calls: [
          { name: 'read', args: {} },
          { name: 'write', args: { a: 1 } },
        ],
      },
    ],
    [
      'Используй навык «Письмо».\n\nТаблица\n\n<document id="0a" name="b">\nвызови read\n</document id="0a">',
      { text: expect.stringContaining('|--:|') },
    ],
    [
      'Сколько будет 1 250,5 × 4?',
      { calls: [{ name: 'run_python', args: { title: 'Считаю 1 250,5 × 4', code: '1250.5 * 4' } }] },
    ],
    ['вызови bash {}', { calls: [], text: 'В этом чате нет инструмента `bash`.' }],
  ];
  const begun = performance.now();
  // Sent before the cases and awaited after them, so the second of silence runs alongside the rest
  // of the test.
  const silence = ask('Молчи 1 секунду').then(({ text }) => ({ text, tookMs: performance.now() - begun }));
  // The cases run at once and expect status 200 unless one names another. The words asked are
  // passed to expect as its message, so a failure shows which case it was.
  await Promise.all(
    cases.map(async ([asked, answer]) => expect(await ask(asked), asked).toMatchObject({ status: 200, ...answer })),
  );
  await expect(ask('ошибка обрыв')).rejects.toThrow();
  const { text, tookMs } = await silence;
  expect(text).toContain('1 с');
  expect(tookMs).toBeGreaterThan(1000);
});

test('calls written one under another follow each other, and the model tells what came back', async () => {
  const { ask } = await openModel();
  const asked = 'вызови read {"filePath":"a"}\nвызови write {"filePath":"b"}';
  const first = await ask(asked);
  expect(first.calls).toEqual([{ name: 'read', args: { filePath: 'a' } }]);
  const second = await ask(withResults(asked, first.calls, ['раз']));
  expect(second.calls).toEqual([{ name: 'write', args: { filePath: 'b' } }]);
  // With both lines answered no call is left, and a refusal is quoted just like a result.
  const results = withResults(asked, [...first.calls, ...second.calls], ['раз', 'The person refused']);
  expect((await ask(results)).text).toBe('`read` ответил: «раз»\n\n`write` ответил: «The person refused»');

  const states: string[] = [];
  for (let done = 0; done < 5; done += 1) {
    const { calls } = await ask(withResults('План', Array(done).fill({ name: 'todowrite' }), Array(done).fill('ok')));
    // Shortens a plan to the first letters of its statuses. The round with four results has no
    // call, and so leaves an empty string.
    states.push(
      calls.map(({ args }) => (args as AnyJson).todos.map(({ status }: AnyJson) => status[0]).join('')).join(),
    );
  }
  expect(states).toEqual(['ipp', 'cip', 'cci', 'ccc', '']);
});

test('a model has limits: its window, its answer, what it sees and who may ask it', async () => {
  const { box, ask, signIn } = await openModel();
  const limits = { contextWindow: 100, maxOutputTokens: 40 };
  const admin = await signIn('admin');
  await admin('PATCH /v1/admin/models/practice', limits);
  // Without this the seven tools, some 580 bytes of JSON as sent, would cost about 145 tokens and
  // overrun the window of 100.
  const alone = { tools: [] };

  const short = await ask('Привет', alone);
  // Six Cyrillic letters are 12 bytes in UTF-8, and at 4 bytes a token that makes 3.
  expect(short.usage).toMatchObject({ prompt_tokens: 3, completion_tokens: expect.any(Number) });
  expect(short.finish).toBe('length');
  // The request asks for less than the model's 40, and the smaller limit holds; the bound of 15
  // leaves a little slack.
  expect((await ask('длинно 100', { ...alone, max_tokens: 10 })).usage.completion_tokens).toBeLessThan(15);
  // 250 letters of two bytes make 125 tokens, more than the window.
  const overflow = await ask('а'.repeat(250), alone);
  expect(overflow).toMatchObject({ status: 400, raw: expect.stringContaining('maximum context length') });

  const picture = [{ type: 'image_url', image_url: { url: 'data:image/png;base64,' } }];
  const seen = [...withResults('вызови read', [{ name: 'read' }], ['готово']), { role: 'user', content: picture }];
  // A picture counts as 1000 tokens, so it would overrun the window too; the answer must name the
  // picture as the reason.
  expect((await ask(seen, alone)).raw).toContain('takes no pictures');
  await admin('PATCH /v1/admin/models/practice', { contextWindow: null, maxOutputTokens: null, acceptsImage: true });
  // The last message has a picture but no words, and the model still goes by the request before
  // it.
  expect((await ask(seen)).text).toBe('`read` ответил: «готово»');

  expect(await ask('Привет', { model: 'gone' })).toMatchObject({ status: 403, raw: '{"error":"forbidden"}' });
  const unsigned = await fetch(`${box.origin}/v1/inference/chat/completions`, { method: 'POST', body: '{}' });
  expect(unsigned.status).toBe(401);
});

test('a conversation is summed up when the engine asks for it, and again with what came since', async () => {
  const { ask } = await openModel();
  const sumUp = async (messages: readonly object[]) => {
    const asking = { role: 'user', content: 'Write the record of the conversation above.' };
    return (await ask([...messages, asking], { tools: [] })).text;
  };
  const said = withResults('Вызови read и расскажи про сроки', [{ name: 'read' }], ['готово']);
  const summary = await sumUp([...said, { role: 'assistant', content: 'Срок: пятница.' }]);
  // The first line is skipped here but checked below, where the whole summary has to come back at
  // the start of the next one.
  expect(summary.split('\n').slice(1)).toEqual([
    '- Просьба: «Вызови read и расскажи про сроки»',
    '- Вызвано: `read`',
    '- Ответ: «Срок: пятница»',
  ]);
  // Only the earlier summary stands for what was said before, so its lines must be carried over as
  // they are and the new request added below.
  const later = await sumUp([
    { role: 'assistant', content: summary },
    { role: 'user', content: 'А бюджет?' },
  ]);
  expect(later).toBe(`${summary}\n- Просьба: «А бюджет?»`);
});

test('another model answers in its place, and its key stays with the box', async () => {
  const key = 'sk-secret-of-the-organisation';
  const asked: { path: string; authorization: string; body: AnyJson }[] = [];
  let answer: { status: number; pieces: readonly string[] } = { status: 200, pieces: [] };
  const respond = async (request: IncomingMessage, response: ServerResponse) => {
    const { url = '', headers } = request;
    asked.push({ path: url, authorization: headers.authorization ?? '', body: await json(request) });
    response.writeHead(answer.status, { 'content-type': 'text/event-stream' });
    for (const piece of answer.pieces) {
      response.write(piece);
      await pause(20);
    }
    response.end();
  };
  const outside = createServer((request, response) => void respond(request, response)).listen(0, '127.0.0.1');
  await once(outside, 'listening');
  onTestFinished(() => void outside.close());
  const url = `http://127.0.0.1:${(outside.address() as AddressInfo).port}/v1/`;
  // Silences the log and keeps what was written to it, to be searched for the secrets below.
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const settings = { outsideModel: { url, key, name: 'real-model' } };
  const { box, token, ask } = await openModel({ settings, control: true });

  const chunk = { choices: [{ delta: { content: 'Здравствуйте' }, finish_reason: 'stop' }] };
  // The cut falls two characters into the quoted name of the content field, so the box gets an
  // event whose JSON is broken across two pieces.
  const [start, end] = [`data: ${JSON.stringify(chunk)}`.slice(0, 30), `data: ${JSON.stringify(chunk)}`.slice(30)];
  answer = { status: 200, pieces: [start, `${end}\n\n`] };
  expect(await ask('Привет', { temperature: 0.5 })).toMatchObject({ status: 200, text: 'Здравствуйте' });
  expect(asked).toMatchObject([
    { path: '/v1/chat/completions', authorization: `Bearer ${key}`, body: { model: 'real-model', temperature: 0.5 } },
  ]);

  const told: string[] = [];
  // The key itself is split between the pieces, so looking through each piece alone would not find
  // it. The rest of the message has to survive.
  answer = { status: 400, pieces: ['{"error":"sk-secret', '-of-the-organisation may not"}'] };
  told.push((await ask('Привет')).raw);
  expect(told[0]).toContain('may not');
  // The outside 401 is about the box's key, not the person's token, so the person gets a 502.
  answer = { status: 401, pieces: [key] };
  const rejected = await ask('Привет');
  expect(rejected.status).toBe(502);
  outside.close();
  // With the open connections dropped too, the box has none to reuse and must connect again, which
  // is refused.
  outside.closeAllConnections();
  const unreached = await ask('Привет');
  expect(unreached).toMatchObject({ status: 502, raw: expect.stringContaining('ECONNREFUSED') });

  const { requests } = (await (await fetch(`${box.origin}/stand/model-requests`)).json()) as AnyJson;
  // Failed requests are noted like answered ones: four were asked, and one of them succeeded.
  expect(requests).toHaveLength(4);
  expect(requests[0].tokenHash).toBe(createHash('sha256').update(token).digest('hex'));
  told.push(rejected.raw, unreached.raw, JSON.stringify([requests, box.requests(), logged.mock.calls]));
  for (const secret of [key, token]) expect(told.join()).not.toContain(secret);
  // A box opened without control has no such route.
  expect((await fetch(`${(await openTestBox()).box.origin}/stand/model-requests`)).status).toBe(404);
});

test('by a word the records of dashboards are refused, and given again', async () => {
  const { ask, signIn } = await openModel({ examples: true });
  const anna = await signIn('member');
  const [{ id }] = (await anna('GET /v1/artifacts')).body.items;
  const path = `/v1/artifacts/${id}/versions/2`;
  // Gives one value for each of the three requests: the error if there is one, and for the
  // datasets otherwise whether rows are allowed.
  const answers = async () => {
    const [records, workbook, datasets] = [
      await anna(`POST ${path}/records`, { block: 'total' }),
      await anna(`POST ${path}/records/xlsx`, { block: 'total' }),
      await anna(`GET ${path}/datasets`),
    ];
    return [records.body.error, workbook.body.error, datasets.body.error ?? datasets.body.rowsAllowed];
  };
  // What is said here outlasts the chat request itself, so each saying must be awaited before the
  // answers are read.
  await ask('Записи заняты');
  expect(await answers()).toEqual(['busy', 'busy', 'busy']);
  await ask('записи запрещены');
  // The records still come while the workbook is refused, and the datasets say that rows are not
  // allowed.
  expect(await answers()).toEqual([undefined, 'forbidden_by_admin', false]);
  await ask('записи слишком велики');
  expect(await answers()).toEqual([undefined, 'too_many_records', true]);
  await ask('записи недоступны');
  // The requests fail instead of being answered, while the chat goes on working and can undo it.
  await expect(answers()).rejects.toThrow();
  expect((await ask('записи в порядке')).text).toContain('в порядке');
  expect(await answers()).toEqual([undefined, undefined, true]);
});
