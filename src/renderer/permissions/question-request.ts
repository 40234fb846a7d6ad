import { asJsonObject, isJsonObject } from '../../contract/json-object.ts';
import type { RelayedEvent } from '../../shared/engine-event.ts';
import { firstText } from '../../shared/first-text.ts';
import type { QuestionReply } from '../../shared/permission-reply.ts';

export interface QuestionOption {
  readonly label: string;
  readonly description: string | null;
}

export interface AskedQuestion {
  /** Its place among all that the engine asks at once, also those that can't be read. */
  readonly index: number;
  readonly question: string;
  readonly header: string;
  readonly options: readonly QuestionOption[];
  readonly multiple: boolean;
  /** An answer in one's own words is possible. */
  readonly custom: boolean;
}

/** What the agent engine asks the person in the middle of a turn. */
export interface QuestionRequest {
  readonly id: string;
  /** Of the session that asks, which may be a subtask's. */
  readonly sessionID: string;
  readonly folder: string | null;
  readonly messageID: string | null;
  readonly callID: string | null;
  /** How many questions await an answer, readable or not. */
  readonly total: number;
  readonly questions: readonly AskedQuestion[];
}

const ASKED_EVENTS: ReadonlySet<string> = new Set(['question.asked', 'question.v2.asked']);
const ANSWERED_EVENTS: ReadonlySet<string> = new Set([
  'question.replied',
  'question.rejected',
  'question.v2.replied',
  'question.v2.rejected',
]);

/** The request that an engine event carries, or null. */
export function parseQuestionRequest({ type, directory, properties }: RelayedEvent): QuestionRequest | null {
  return ASKED_EVENTS.has(type) ? readRequest(properties, directory) : null;
}

/** The request that an engine event reports as answered or refused, or null. */
export function answeredQuestionID({ type, properties }: RelayedEvent): string | null {
  return ANSWERED_EVENTS.has(type) ? firstText(properties.requestID, properties.id) : null;
}

/** What the engine is sent: a list for each of its questions, though the person has seen only those that can be read. */
export function answersFor(
  { id, sessionID, folder, total, questions }: QuestionRequest,
  picked: readonly (readonly string[])[],
  chat: { readonly directory: string } | null,
): QuestionReply {
  const answers = Array.from({ length: total }, (): string[] => []);
  for (const [position, { index }] of questions.entries()) answers[index] = [...(picked[position] ?? [])];
  return { sessionID, requestID: id, directory: folder ?? chat?.directory ?? '', answers };
}

function readRequest(raw: unknown, folder: string | null): QuestionRequest | null {
  const { id: givenID, sessionID: givenSession, questions, tool } = asJsonObject(raw);
  const id = firstText(givenID);
  const sessionID = firstText(givenSession);
  if (id === null || sessionID === null || !Array.isArray(questions) || questions.length === 0) return null;
  const { messageID, callID } = asJsonObject(tool);
  return {
    id,
    sessionID,
    folder,
    messageID: firstText(messageID),
    callID: firstText(callID),
    total: questions.length,
    questions: questions.map(readQuestion).filter((question) => question !== null),
  };
}

function readQuestion(raw: unknown, index: number): AskedQuestion | null {
  if (!isJsonObject(raw)) return null;
  const question = firstText(raw.question);
  const header = firstText(raw.header);
  const listed = Array.isArray(raw.options) ? raw.options : [];
  const options = listed.map(readOption).filter((option) => option !== null);
  const custom = raw.custom === true;
  // With one option there is nothing to choose.
  if (question === null || header === null || (options.length < 2 && !custom)) return null;
  return { index, question, header, options, multiple: raw.multiple === true, custom };
}

function readOption(raw: unknown): QuestionOption | null {
  const { label, description } = asJsonObject(raw);
  const text = firstText(label);
  return text === null ? null : { label: text, description: firstText(description) };
}
