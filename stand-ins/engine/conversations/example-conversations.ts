import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { pluralRu } from '../../../src/shared/plural-ru.ts';
import { MARKDOWN_SAMPLES } from '../../box/language-model/markdown-samples.ts';
import { EXAMPLE_CHATS } from '../../box/threads/example-chats.ts';
import type { AssistantMessage, Entry, PartContent, ToolContent } from './conversation.ts';
import type { Conversations } from './conversations.ts';
import { identifier } from './identifier.ts';

const MINUTE_MS = 60_000;
const TURN_MS = 5 * MINUTE_MS;
const STEP_MS = 10_000;
const MODEL = { providerID: 'orvanta', modelID: 'practice' };
const THOUGHTS = 'Сначала посмотрю, что есть в файлах, потом отвечу коротко.';
const FILES = ['Договор.md', 'Продажи.csv', 'Заметки.md'];

const TURNS = [
  ...EXAMPLE_CHATS.flatMap(({ turns }) => turns.map(({ question, answer }) => ({ question, answer }))),
  ...Object.values(MARKDOWN_SAMPLES).map((answer) => ({ question: 'Покажи пример', answer })),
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
    if (conversations.sessions().some((session) => session.title === title)) continue;
    const directory = join(folder, `example-${length}`);
    mkdirSync(directory, { recursive: true, mode: 0o700 });
    const began = Date.now() - length * TURN_MS;
    conversations.begin({ directory, title }, (sessionID) =>
      Array.from({ length }, (_, index) => exampleTurn(sessionID, index, began + index * TURN_MS)).flat(),
    );
  }
}

function exampleTurn(sessionID: string, index: number, asked: number): readonly Entry[] {
  const { question, answer } = TURNS[index % TURNS.length]!;
  const parentID = identifier('msg');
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
  return [
    entry({ id: parentID, sessionID, role: 'user', time: { created: asked }, model: MODEL }, [
      { type: 'text', text: `${index + 1}. ${question}` },
    ]),
    ...(index % 3 === 1
      ? [step(asked, 'tool-calls', [{ type: 'reasoning', text: THOUGHTS, time }, ...FILES.map(readCall(time))])]
      : []),
    step(asked + STEP_MS, 'stop', [{ type: 'text', text: answer, time }]),
  ];
}

const readCall =
  (time: { readonly start: number; readonly end: number }) =>
  (filePath: string): ToolContent => {
    const output = `1\t${filePath}\n2\tСтрока за строкой`;
    return {
      type: 'tool',
      tool: 'read',
      callID: identifier('cal'),
      state: { status: 'completed', input: { filePath }, output, title: filePath, metadata: {}, time },
    };
  };
