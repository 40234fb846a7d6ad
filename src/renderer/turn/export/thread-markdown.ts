/*
 * Turns the raw history of a chat into one Markdown text. The entries become thread messages, each
 * message becomes a list of blocks, and the blocks are joined with blank lines under a heading for
 * whoever spoke. Answers go through `turnView`, which supplies the steps and the final state,
 * while the order of the message's parts is kept. Text written as Markdown passes through with its
 * code closed; names, labels and the like are escaped by `plain`.
 */
import { parseBlocks } from '../../answer/markdown/parse-markdown.ts';
import type { ConnectorView } from '../../connectors/connector-list.ts';
import { recordOf, recordsOf, textOf } from '../../engine/engine-record.ts';
import type { MessagePart, MessageRecord, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { stillRunning } from '../messages/answer-part.ts';
import { historyToThreadMessages } from '../messages/history-to-messages.ts';
import { restingMessages } from '../messages/latest-turn.ts';
import { messageFinishedAt, messageSentAt } from '../messages/message-stamps.ts';
import { createdAt, readHistory } from '../messages/session-history.ts';
import { documentTitles } from '../steps/document-titles.ts';
import { readSubagentCall, subagentFailure, subagentLabel } from '../steps/subagent-call.ts';
import { saysSomething, type TurnStep } from '../steps/turn-step.ts';
import { remarkLabel } from '../steps/wording/step-wording.ts';
import { turnView } from '../view/turn-view.ts';

export interface ThreadMarkdownInput {
  readonly title: string;
  /** The whole history, as the engine or the server keeps it. */
  readonly raw: readonly unknown[];
  /**
   * A model that is missing here is shown by its id.
   */
  readonly modelNames: ReadonlyMap<string, string>;
  readonly connectors: readonly ConnectorView[];
  /**
   * Stands in for the date of the chat when no message has a time.
   */
  readonly exportedAt: number;
  /** The last answer is still being written. */
  readonly running: boolean;
}

/** A chat as a Markdown file. */
export function threadMarkdown({
  title,
  raw,
  modelNames,
  connectors,
  exportedAt,
  running,
}: ThreadMarkdownInput): string {
  const messages = running ? historyToThreadMessages(raw) : restingMessages(raw);
  // Gathered from all messages before any is written out, so each answer is drawn with the same
  // titles.
  const documents = documentTitles(messages.flatMap(({ content }) => content));
  const blocks = messages.flatMap((message, index) => {
    // The message that is being answered may not be there yet, and an earlier answer stand last.
    const isRunning = running && index === messages.length - 1 && message.status === undefined;
    const said =
      message.role === 'user' ? questionBlocks(message) : answerBlocks(message, { isRunning, connectors, documents });
    // A message that comes to nothing gets no heading either.
    return said.length > 0 ? [message.role === 'user' ? '## Пользователь' : '## Ассистент', ...said] : [];
  });
  const about = [`- Дата: ${dateOf(raw, exportedAt)}`, ...modelLine(raw, modelNames)].join('\n');
  // Trimming comes before joining, so exactly one blank line parts two blocks whatever line breaks
  // they had at their edges.
  return `${[`# ${plain(title)}`, about, ...blocks].map(trimmed).join('\n\n')}\n`;
}

/**
 * At the start only line breaks go: spaces there have a meaning in Markdown, where four of them
 * make code.
 */
const trimmed = (block: string) => block.replace(/^[\r\n]+/, '').trimEnd();

/** A text that isn't Markdown and mustn't become it. */
const plain = (text: string) =>
  text
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/[\\`*_[\]<>|]/g, '\\$&');

const DATE = new Intl.DateTimeFormat('ru', { dateStyle: 'long' });

/**
 * The first time found counts, even if earlier entries have none.
 */
function dateOf(raw: readonly unknown[], exportedAt: number): string {
  const stamps = readHistory(raw).map(({ info }) => createdAt(info));
  return DATE.format(stamps.find((stamp) => stamp !== null) ?? exportedAt);
}

/**
 * Each model is named once, in the order of first use. Entries without an id drop out through the
 * empty array, and without any id the whole line is left out.
 */
function modelLine(raw: readonly unknown[], names: ReadonlyMap<string, string>): readonly string[] {
  const ids = readHistory(raw).flatMap(({ info }) =>
    info.role === 'assistant' ? textOf(info.modelID) || textOf(recordOf(info.model)?.modelID) || [] : [],
  );
  const models = [...new Set(ids)].map((id) => plain(names.get(id) ?? id));
  return models.length > 0 ? [`- Модель: ${models.join(', ')}`] : [];
}

function questionBlocks({ content, attachments = [] }: MessageRecord): readonly string[] {
  return [...content.flatMap(writtenBlock), ...attachments.map(({ name }) => `📎 ${plain(name)}`)];
}

/**
 * Gives an array so that `flatMap` drops parts without written text, such as reasoning.
 */
const writtenBlock = (part: MessagePart) =>
  part.type === 'text' && saysSomething(part) ? [withClosedCode(part.text)] : [];

/** Code whose end was never written would take in all that follows. */
function withClosedCode(markdown: string): string {
  const text = markdown.trimEnd();
  // A probe: the dot after a blank line becomes a paragraph of its own unless open code swallows
  // it. For "```js\nа" the last block is still the fence, so its marks are added. Code in a list
  // or quote ends where the unindented dot begins, so the dot comes last and the text stays as it
  // is.
  const last = parseBlocks(`${text}\n\n.`).at(-1);
  return last?.type === 'fence' ? `${text}\n${last.markup}` : text;
}

interface AnswerContext extends Pick<ThreadMarkdownInput, 'connectors'> {
  readonly isRunning: boolean;
  readonly documents: ReadonlyMap<string, string>;
}

/**
 * Goes through the parts, not the steps, so that words and steps stay in the order in which they
 * came.
 */
function answerBlocks(answer: MessageRecord, { isRunning, ...context }: AnswerContext): readonly string[] {
  const custom = answer.metadata?.custom;
  const finishedAt = isRunning ? null : messageFinishedAt(custom);
  const sentAt = messageSentAt(custom, 0);
  const parts = isRunning ? answer.content.map(stillRunning) : answer.content;
  // The duration is known only with both times; 0 from `messageSentAt` means that there is none.
  // An end before the start counts as 0 ms.
  const view = turnView({
    ...context,
    parts,
    status: isRunning ? { type: 'running' } : answer.status,
    durationMs: finishedAt === null || sentAt === 0 ? null : Math.max(0, finishedAt - sentAt),
    finished: finishedAt !== null,
  });
  // Steps are found by the place of their part in `parts`. A call for which the view has no step
  // is left out below.
  const steps = new Map(view.steps.map((step) => [step.index, step]));
  const told = parts.flatMap((part, index) => {
    const step = steps.get(index);
    if (part.type !== 'tool-call') return writtenBlock(part);
    if (!step) return [];
    return part.toolName === 'question' ? questionsAsked(part, step) : [`› ${stepLine(part, step)}`];
  });
  const endedEarly = view.state === 'failed' || view.state === 'stopped';
  // An answer that failed or was stopped closes with its status in italics, so a reader doesn't
  // take it for complete.
  return endedEarly ? [...told, `*${plain(view.status.label)}*`] : told;
}

const goesOn = ({ status }: TurnStep) => status === 'running' || status === 'waiting';

/**
 * Answers belong to questions by position, so a blank question is skipped but keeps its place.
 * With the answers [["Март", "Апрель"], []] the first question gets «Март, Апрель» and the second
 * «без ответа», or «ждёт ответа» while the step goes on.
 */
function questionsAsked({ args, artifact }: ToolCallPart, step: TurnStep): readonly string[] {
  const answers = artifact?.metadata?.answers;
  return recordsOf(args.questions).flatMap((asked, index) => {
    const question = textOf(asked.question)?.trim();
    if (!question) return [];
    const given: unknown = Array.isArray(answers) ? answers[index] : null;
    const texts = (Array.isArray(given) ? given : []).flatMap((answer) => textOf(answer)?.trim() || []);
    const answer = texts.map(plain).join(', ') || (goesOn(step) ? 'ждёт ответа' : 'без ответа');
    return [`**Вопрос ассистента:** ${plain(question)}`, `**Ответ:** ${answer}`];
  });
}

/**
 * Calls that aren't a subagent's, and cancelled ones, keep their plain label. A task adds its
 * failure or else its result; other subagent calls add a name and a failure. Empty pieces are
 * filtered out, so no dash is left hanging.
 */
function stepLine(part: ToolCallPart, step: TurnStep): string {
  const label = plain(step.label);
  const call = step.status === 'cancelled' ? null : readSubagentCall(part, goesOn(step));
  if (!call) return label;
  const failure = subagentFailure(call);
  if (call.kind === 'task') return [label, plain(failure ?? taskResult(part))].filter(Boolean).join(' — ');
  const name = call.name ? ` · ${plain(call.name)}` : '';
  return [`${plain(subagentLabel(call))}${name}`, failure && plain(failure)].filter(Boolean).join(' — ');
}

/**
 * Takes what stands between the first pair of tags, over several lines if need be; without the
 * tags `remarkLabel` gets an empty string.
 */
const taskResult = ({ result = '' }: ToolCallPart) =>
  remarkLabel(/<task_result>([\s\S]*?)<\/task_result>/.exec(result)?.[1] ?? '');
