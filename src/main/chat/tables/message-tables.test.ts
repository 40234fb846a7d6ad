import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { encodeFileName, FILE_NAME_HEADER } from '../../../contract/file-names.ts';
import { FILE_UPLOAD_PATH, fileStoredSchema, fileVersionsPath } from '../../../contract/files.ts';
import { documentForModel } from '../../../shared/document-in-message.ts';
import type { PromptPart } from '../../../shared/prompt-request.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { askBox } from '../../server/box-fetch.ts';
import { threadFiles } from '../../server/library/box-files.ts';
import { startTestBox } from '../../server/test-box.ts';
import { createTestLog } from '../../server/test-log.ts';
import { leapingClock } from '../../time/test-clock.ts';
import { createKnownChats } from '../sessions/known-chats.ts';
import { createTestTurns } from '../turns/test-turns.ts';
import { documentsOf } from './fold-tables.ts';
import { createMessageTables, PARTS_CHOSEN, PARTS_CHOSEN_BEFORE } from './message-tables.ts';
import { TableChoicesStore } from './table-choices-store.ts';

const CHAT = 'ses_1';
const TABLES = 'GET /v1/files/threads/{id}/tables';

async function openChat() {
  const { box, signIn } = await startTestBox();
  const access = await signIn();
  const choicesFile = join(temporaryFolder(), 'table-choices.json');
  const { listThreadFiles, ...links } = threadFiles(access);

  const start = () => {
    const { logger } = createTestLog();
    const turns = createTestTurns();
    const knownChats = createKnownChats();
    const tables = createMessageTables({
      turns,
      knownChats,
      ...links,
      listThreadFiles,
      readFromBox: (path, timeoutMs, signal) => askBox(access, { path, timeoutMs, signal }),
      choices: new TableChoicesStore(choicesFile, logger),
      clock: leapingClock(),
      logger,
    });
    const send = (parts: readonly PromptPart[]) => {
      const turn = turns.begin(CHAT);
      return { turn, ready: tables.withTables({ sessionID: CHAT, parts }, turn) };
    };
    return { turns, knownChats, tables, send };
  };

  const upload = async (path: string, name: string, text: string) => {
    const headers = { 'content-type': 'application/octet-stream', [FILE_NAME_HEADER]: encodeFileName(name) };
    const answer = await askBox(access, { method: 'POST', path, headers, body: Buffer.from(text) });
    return answer.outcome === 'response' ? answer.body : null;
  };
  const attach = async (name: string, text: string) => {
    const { fileId } = fileStoredSchema.parse(await upload(FILE_UPLOAD_PATH, name, text));
    const document = documentForModel({ id: '0123456789ab', name, markdown: `# Datasets\n${text}`, fileIds: [fileId] });
    const url = `data:text/markdown;base64,${Buffer.from(document).toString('base64')}`;
    return { fileId, part: { type: 'file', mime: 'text/markdown', filename: name, url } as const };
  };
  const replace = (fileId: string, text: string) => upload(fileVersionsPath(fileId), 'Новая.csv', text);
  const held = async () => (await listThreadFiles(CHAT))?.toSorted();
  return { box, ...start(), start, attach, replace, held };
}

const textsOf = (message: { readonly parts: readonly PromptPart[] } | null) =>
  documentsOf(message?.parts ?? []).map(({ name, markdown }) => ({ name, markdown }));

test('files with one header reach the model as one table', async () => {
  const { send, attach, held } = await openChat();
  const may = await attach('Продажи, май.csv', 'Город,Сумма\nПермь,10\n');
  const june = await attach('Продажи, июнь.csv', 'Город,Сумма\nКазань,20\n');
  const question = { type: 'text', text: 'Сколько продали?' } as const;
  const sent = await send([question, may.part, june.part]).ready;
  expect(sent).toMatchObject({ linked: true, parts: [question, { filename: 'Продажи, май.csv' }, {}] });
  const [whole, pointer] = textsOf(sent);
  expect(whole?.name).toBe('Продажи');
  expect(whole?.markdown).toMatch(/Rows: 2\s[\s\S]*Пермь[\s\S]*Казань/);
  expect(pointer?.name).toBe('Продажи, июнь.csv');
  expect(pointer?.markdown).toMatch(/^Часть таблицы «Продажи»: .*\.$/);
  expect(await held()).toEqual([may.fileId, june.fileId].toSorted());
});

test('files that make no table wait until the person chooses them, once', async () => {
  const { tables, send, attach } = await openChat();
  const may = await attach('Продажи, май.csv', 'Город,Сумма\nПермь,10\n');
  const june = await attach('Продажи, июнь.csv', 'Город\nКазань\n');
  const message = [may.part, june.part];
  const { ready } = send(message);
  await vi.waitFor(() => expect(tables.tablesWaitStatus(CHAT)?.stage).toBe('refused'));
  const why = expect.stringContaining('«Продажи, июнь.csv»');
  expect(tables.tablesWaitStatus(CHAT)).toEqual({ stage: 'refused', tables: [{ title: 'Продажи', why }] });
  tables.workWithParts(CHAT);
  const [first, second] = textsOf(await ready);
  expect(first?.markdown).toMatch(new RegExp(`«Продажи, июнь.csv».*\n\n${PARTS_CHOSEN}\n\n# Datasets\nГород`));
  expect(second?.markdown).toBe('# Datasets\nГород\nКазань\n');

  const [again] = textsOf(await send(message).ready);
  expect(again?.markdown).toContain(PARTS_CHOSEN_BEFORE);
});

test('a message whose refused table fits after all goes on by itself', async () => {
  const { tables, send, attach, replace } = await openChat();
  const may = await attach('Продажи, май.csv', 'Город,Сумма\nПермь,10\n');
  const june = await attach('Продажи, июнь.csv', 'Город\nКазань\n');
  const { ready } = send([may.part, june.part]);
  await vi.waitFor(() => expect(tables.tablesWaitStatus(CHAT)?.stage).toBe('refused'));
  await replace(june.fileId, 'Город,Сумма\nКазань,20\n');
  expect(textsOf(await ready)[0]?.markdown).toContain('Rows: 2');
});

test('a message that the server does not answer leaves no file in the chat', async () => {
  const { box, send, tables, attach, held } = await openChat();
  const { part, fileId } = await attach('Май.csv', 'Город\nПермь\n');
  box.fail(TABLES, 'break');
  const unheard = send([part]);
  expect(await unheard.ready).toBeNull();
  expect(await held()).toEqual([fileId]);
  await tables.unlinkOwnFiles(unheard.turn);
  expect(await held()).toEqual([]);

  const mend = box.fail('DELETE /v1/files/*', 'break');
  const { ready, turn } = send([part]);
  await ready;
  await tables.unlinkOwnFiles(turn);
  tables.keepOwnFiles(turn);
  mend();
  expect(await held()).toEqual([fileId]);
  await tables.releaseAbandonedLinks();
  expect(await held()).toEqual([]);
});

test('a file that was sent again stays, until the newer message is given up too', async () => {
  const { tables, send, attach, held } = await openChat();
  const [may, june, july] = await Promise.all(
    ['май', 'июнь', 'июль'].map((month) => attach(`Продажи, ${month}.csv`, `Город,${month}`)),
  );
  const both = [may!.part, june!.part];
  const first = send(both);
  await vi.waitFor(() => expect(tables.tablesWaitStatus(CHAT)?.stage).toBe('refused'));
  const second = send([june!.part, july!.part]);
  await first.ready;
  await tables.unlinkOwnFiles(first.turn);
  expect(await held()).toEqual([june!.fileId, july!.fileId].toSorted());

  const third = send([july!.part]);
  await second.ready;
  await tables.unlinkOwnFiles(second.turn);
  await third.ready;
  tables.keepOwnFiles(third.turn);
  await tables.unlinkOwnFiles(third.turn);
  expect(await held()).toEqual([july!.fileId]);
});

test.each(['still', 'no longer'])('a stop leaves the files of a message before that is %s being sent', async (when) => {
  const { tables, send, attach, held } = await openChat();
  const { part, fileId } = await attach('Май.csv', 'Город');
  const sent = send([part]);
  await sent.ready;
  const stopped = send([part]);
  await stopped.ready;
  if (when === 'no longer') tables.keepOwnFiles(sent.turn);
  await tables.unlinkOwnFiles(stopped.turn);
  expect(await held()).toEqual([fileId]);
});

test('the next start takes back what a message linked that the end of the program cut off, and nothing of a sent one', async () => {
  const { turns, tables, send, start, attach, held } = await openChat();
  const [may, june] = await Promise.all([attach('Май.csv', 'Город'), attach('Июнь.csv', 'Город')]);
  const sent = send([may.part]);
  await sent.ready;
  const cutOff = send([may.part, june.part]);
  await cutOff.ready;
  turns.stopOutgoing();
  tables.keepOwnFiles(sent.turn);
  await tables.unlinkOwnFiles(cutOff.turn);
  expect(await held()).toEqual([may.fileId, june.fileId].toSorted());

  await start().tables.releaseAbandonedLinks();
  expect(await held()).toEqual([may.fileId]);
});

test('files without documents are linked once the message has gone out, and those of a temporary chat never', async () => {
  const { knownChats, tables, send, attach, held } = await openChat();
  const [may, june] = await Promise.all([attach('Май.csv', 'Город'), attach('Июнь.csv', 'Город')]);
  const question = [{ type: 'text', text: 'Что на снимке?' }] as const;
  expect(await send(question).ready).toEqual({ parts: question, linked: false });
  tables.linkFiles(CHAT, question, [may.fileId]);
  await vi.waitFor(async () => expect(await held()).toEqual([may.fileId]));

  knownChats.noteTemporary(CHAT);
  expect(await send([june.part]).ready).toEqual({ parts: [june.part], linked: false });
  tables.linkFiles(CHAT, [june.part]);
  expect(await held()).toEqual([may.fileId]);
});
