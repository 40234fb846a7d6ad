/*
 * Fills the engine with long conversations to try out: for each wanted length it begins one and
 * gives it a history made up from a fixed list of questions and answers. A turn's index alone
 * decides its text, whether a tool step stands before the answer, and which calls that step shows.
 * The history is built inside the callback of `begin`, because messages and parts carry the id of
 * a session that exists only from then on.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import { pluralRu } from '../../../src/shared/plural-ru.ts';
import { MARKDOWN_SAMPLES } from '../../box/language-model/markdown-samples.ts';
import { EXAMPLE_CHATS } from '../../box/threads/example-chats.ts';
import { PRACTICE_PAGES } from '../tools/web.ts';
import type { AssistantMessage, Entry, PartContent, ToolContent } from './conversation.ts';
import type { Conversations } from './conversations.ts';
import { identifier } from './identifier.ts';

const MINUTE_MS = 60_000;
/**
 * From one question to the next. A turn takes at most two steps, 20 seconds, so it ends well
 * before the next begins.
 */
const TURN_MS = 5 * MINUTE_MS;
const STEP_MS = 10_000;
/**
 * Spread into an answer as two fields of its own, but kept whole under `model` in a question.
 */
const MODEL = { providerID: 'orvanta', modelID: 'practice' };
const THOUGHTS = 'Сначала посмотрю, что есть в файлах, потом отвечу коротко.';

interface ExampleCall {
  readonly tool: string;
  readonly input: JsonObject;
  readonly output: string;
}

const READ_FILES = ['Договор.md', 'Продажи.csv', 'Заметки.md'].map((filePath): ExampleCall => {
  return { tool: 'read', input: { filePath }, output: `1\t${filePath}\n2\tСтрока за строкой` };
});

/** No Word runs beside the practice engine, and a search asks first: here one sees what both leave under an answer. */
const documentId = 'word-1';
/**
 * Input and output agree on the number: `edit(3)` carries three operations and reports `applied:
 * 3`.
 */
const edit = (applied: number): ExampleCall => ({
  tool: 'hub_document_edit',
  input: { documentId, operations: Array.from({ length: applied }, () => ({ op: 'replace' })) },
  output: JSON.stringify({ status: 'applied', documentId, applied }),
});
const EDIT_AND_SEARCH: readonly ExampleCall[] = [
  {
    tool: 'hub_document_status',
    input: {},
    output: JSON.stringify({ documents: [{ documentId, title: 'Договор аренды.docx' }] }),
  },
  edit(3),
  edit(2),
  {
    tool: 'websearch',
    input: { query: 'договор' },
    output: JSON.stringify({ results: PRACTICE_PAGES }),
  },
];

/** Its letters would fill the model's window. */
const { picture: _, ...SHORT_SAMPLES } = MARKDOWN_SAMPLES;
/**
 * Turns beyond the end of this list start again at its beginning, so a conversation may be longer
 * than the list.
 */
const TURNS = [
  ...EXAMPLE_CHATS.flatMap(({ turns }) => turns.map(({ question, answer }) => ({ question, answer }))),
  ...Object.values(SHORT_SAMPLES).map((answer) => ({ question: 'Покажи пример', answer })),
];

/** Conversations to try out what long ones are like. */
export interface ExampleConversations {
  /** In which each gets a folder of its own to work in. */
  readonly folder: string;
  /** How many questions each has. */
  readonly lengths: readonly number[];
}

/** Each comes once, unless it was deleted or given another name. */
export function addExampleConversations(conversations: Conversations, { folder, lengths }: ExampleConversations) {
  for (const length of lengths) {
    const title = `${length} ${pluralRu(length, ['вопрос', 'вопроса', 'вопросов'])} подряд`;
    // The title is the only mark of an example. Sessions are asked for anew on each pass, so a
    // length given twice still yields one conversation.
    if (conversations.sessions().some((session) => session.title === title)) continue;
    const directory = join(folder, `example-${length}`);
    mkdirSync(directory, { recursive: true, mode: 0o700 });
    // Puts the history in the past: with 12 questions the first is asked an hour ago and the last,
    // at index 11, five minutes ago.
    const began = Date.now() - length * TURN_MS;
    conversations.begin({ directory, title }, (sessionID) =>
      Array.from({ length }, (_, index) => exampleTurn(sessionID, index, began + index * TURN_MS)).flat(),
    );
  }
}

function exampleTurn(sessionID: string, index: number, asked: number): readonly Entry[] {
  const { question, answer } = TURNS[index % TURNS.length]!;
  // Made before the entries, since the answers name the question as their parent. Ids sort as they
  // are made, so question, tool step and answer keep their order.
  const parentID = identifier('msg');
  // The ids come after the spread content, so a part belongs to the message it is built for.
  const entry = (info: Entry['info'], contents: readonly PartContent[]): Entry => ({
    info,
    parts: contents.map((content) => ({ ...content, id: identifier('prt'), sessionID, messageID: info.id })),
  });
  const step = (created: number, finish: string, contents: readonly PartContent[]) => {
    const info: AssistantMessage = {
      id: identifier('msg'),
      sessionID,
      role: 'assistant',
      parentID,
      agent: 'orvanta',
      ...MODEL,
      time: { created, completed: created + STEP_MS },
      tokens: { total: 900, input: 800, output: 100, reasoning: 0, cache: { read: 0, write: 0 } },
      finish,
    };
    return entry(info, contents);
  };
  const time = { start: asked, end: asked + STEP_MS };
  // The step with these calls is shown only where `index % 3` is 1. Both conditions meet at index
  // 4, then 34, 64 and so on: a conversation needs five questions to show the edits and the
  // search.
  const calls = index % 10 === 4 ? EDIT_AND_SEARCH : READ_FILES;
  return [
    entry({ id: parentID, sessionID, role: 'user', time: { created: asked }, model: MODEL }, [
      { type: 'text', text: `${index + 1}. ${question}` },
    ]),
    ...(index % 3 === 1
      ? [step(asked, 'tool-calls', [{ type: 'reasoning', text: THOUGHTS, time }, ...calls.map(callAt(time))])]
      : []),
    step(asked + STEP_MS, 'stop', [{ type: 'text', text: answer, time }]),
  ];
}

/**
 * Takes the time first, so that the result fits `map`. The same example calls serve many turns,
 * hence a new `callID` at each use.
 */
const callAt =
  (time: { readonly start: number; readonly end: number }) =>
  ({ tool, input, output }: ExampleCall): ToolContent => ({
    type: 'tool',
    tool,
    callID: identifier('cal'),
    state: { status: 'completed', input, output, title: tool, metadata: {}, time },
  });
