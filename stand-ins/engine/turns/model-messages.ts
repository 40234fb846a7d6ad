/*
 * Picks what the model sees of a stored conversation and turns those entries into the messages of
 * a chat completion request. The selection puts a finished summary in place of the entries it
 * covers, with a note of the calls made in them. The conversion then makes zero or more messages
 * of each entry, and `inputs` decides whether a file goes out as itself, as text or as a notice.
 * The stored entries are never changed: an entry with a note is a new object.
 */
import type { JsonObject } from '../../../src/contract/json-object.ts';
import { decodeDataUrl } from '../../../src/shared/data-url.ts';
import {
  type AssistantMessage,
  type Entry,
  type FileContent,
  isAnswer,
  type Part,
  type PartOf,
} from '../conversations/conversation.ts';
import { madeCalls } from './made-calls.ts';

const COMPACTED = 'The conversation so far was summed up to save room. What follows is the summary.';
const CUT_OFF = 'This call was cut off and has no result.';

/** The conversation in the form that the model's server takes; `inputs` are the kinds of content that the model takes. */
export function modelMessages(entries: readonly Entry[], inputs: ReadonlySet<string>): readonly JsonObject[] {
  return entries.flatMap((entry) => (isAnswer(entry) ? answerMessages(entry, inputs) : question(entry, inputs)));
}

/** What the model is shown of a conversation: once it was compacted, the summary stands for what came before. */
export function seenByModel(entries: readonly Entry[]): readonly Entry[] {
  // Keyed by the entry that asked for the summary, so that a compaction can be matched with its
  // answer.
  const summaries = new Map(entries.filter(isWrittenSummary).map((summary) => [summary.info.parentID, summary]));
  // A compaction whose summary failed or is still being written is passed over, so an earlier one
  // stays in force. With none at all the index is -1, `request` is undefined and all talk is
  // shown.
  const last = entries.findLastIndex((entry) => compactionIn(entry) && summaries.has(entry.info.id));
  const request = entries[last];
  if (!request) return entries.filter(isTalk);
  // Entries from the tail on are shown word for word after the summary. With the request at 6, its
  // summary at 7 and the tail at 4, the order is 6, 7, 4, 5, 8 and so on, and the note lists the
  // calls of 0 to 3. Without a tail it goes on at the request, which `isTalk` then drops, so that
  // it isn't shown twice.
  const tail = entries.findIndex(({ info }) => info.id === compactionIn(request)?.tail_start_id);
  const goesOnAt = tail === -1 ? last : tail;
  const summary = summaries.get(request.info.id)!;
  const calls = madeCalls(entries.slice(0, goesOnAt));
  return [calls ? withNote(request, calls) : request, summary, ...entries.slice(goesOnAt).filter(isTalk)];
}

function withNote({ info, parts }: Entry, text: string): Entry {
  // The note goes ahead of the compaction part, whose text announces the summary and so has to
  // come last.
  const { id: messageID, sessionID } = info;
  return { info, parts: [{ id: `${messageID}-calls`, sessionID, messageID, type: 'text', text }, ...parts] };
}

function compactionIn({ parts }: Entry): PartOf<'compaction'> | undefined {
  return parts.find((part) => part.type === 'compaction');
}

function isWrittenSummary(entry: Entry): entry is Entry<AssistantMessage> {
  // Without a finish or with an error the text may be a fragment, which must not replace the
  // conversation.
  return isAnswer(entry) && entry.info.summary === true && Boolean(entry.info.finish) && !entry.info.error;
}

const isTalk = (entry: Entry) => !compactionIn(entry) && !(isAnswer(entry) && entry.info.summary);

function question({ parts }: Entry, inputs: ReadonlySet<string>): readonly JsonObject[] {
  const content = parts.flatMap((part) => questionContent(part, inputs));
  if (content.length === 0) return [];
  // Null marks content that isn't text. The texts "a" and "b" alone become one string with a blank
  // line between them; a single picture among them keeps the whole list of parts.
  const texts = content.map(({ type, text }) => (type === 'text' ? text : null));
  return [{ role: 'user', content: texts.includes(null) ? content : texts.join('\n\n') }];
}

function questionContent(part: Part, inputs: ReadonlySet<string>): readonly JsonObject[] {
  if (part.type === 'compaction') return [{ type: 'text', text: COMPACTED }];
  if (part.type === 'file') return [fileContent(part, inputs)];
  return part.type === 'text' && part.text !== '' && !part.ignored ? [{ type: 'text', text: part.text }] : [];
}

function fileContent({ mime, url, filename = 'file' }: FileContent, inputs: ReadonlySet<string>): JsonObject {
  if (mime.startsWith('image/') && inputs.has('image')) return { type: 'image_url', image_url: { url } };
  if (mime === 'application/pdf' && inputs.has('pdf')) return { type: 'file', file: { filename, file_data: url } };
  const text = mime.startsWith('text/') && decodeDataUrl(url);
  if (text) return { type: 'text', text: new TextDecoder().decode(text.bytes) };
  return { type: 'text', text: `[${filename} (${mime}) is attached, but this model can't open such files. Say so.]` };
}

function answerMessages({ parts }: Entry, inputs: ReadonlySet<string>): readonly JsonObject[] {
  const calls = parts.filter((part) => part.type === 'tool');
  const text = parts.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n\n');
  // An answer that has neither text nor calls, such as one that failed before its first word,
  // gives no message.
  if (text === '' && calls.length === 0) return [];
  // Files of all calls are gathered for one user message behind the results, because the results
  // have to follow the message with the calls directly.
  const files = calls.flatMap(({ state }) => (state.status === 'completed' && state.attachments) || []);
  return [
    { role: 'assistant', content: text || null, ...(calls.length > 0 && { tool_calls: calls.map(callMessage) }) },
    ...calls.map((call) => ({ role: 'tool', tool_call_id: call.callID, content: outcomeOf(call) })),
    // The result of a call can only be text.
    ...(files.length > 0 ? [{ role: 'user', content: files.map((file) => fileContent(file, inputs)) }] : []),
  ];
}

function callMessage({ callID, tool, state }: PartOf<'tool'>): JsonObject {
  return { id: callID, type: 'function', function: { name: tool, arguments: JSON.stringify(state.input) } };
}

/**
 * Each call gets a result, even one still pending or running, since the server expects one for
 * every call id it is sent.
 */
function outcomeOf({ state }: PartOf<'tool'>): string {
  if (state.status === 'completed') return state.output;
  return state.status === 'error' ? state.error : CUT_OFF;
}
