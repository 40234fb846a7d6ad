/*
 * Rebuilds a chat's thread from the engine's stored history. Entries are walked in order: a
 * message of the person closes the turn before it, whose entries are gathered into one assistant
 * message, and is then added itself as a note or a question. Questions get back their text, skills
 * and attachments, including files that were left out of what the engine received. The order
 * matters, because an answer takes its asking time from the message last added.
 */
import { COMPACTION_LIMIT_MARK, CompactionRun } from '../../../shared/compaction-run.ts';
import { documentFromModel } from '../../../shared/document-in-message.ts';
import { abortedByEngine } from '../../../shared/engine-event.ts';
import { MARKDOWN_MIME, markdownDataUrl, markdownOfDataUrl } from '../../../shared/markdown-data-url.ts';
import { ASKED_AT_MARK, LEFT_OUT_MARK } from '../../../shared/message-marks.ts';
import { BLOCK_CHIP_MIME } from '../../composer/attachments/attachment-chip.tsx';
import type { AttachmentFacts } from '../../composer/attachments/attachment-facts.ts';
import { type EngineRecord, recordOf, recordsOf, stampOf, textOf } from '../../engine/engine-record.ts';
import { parseSkillDirective, skillTokensIn } from '../../skills/skill-mentions.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import type { MessageCustom, MessagePart, MessageRecord, MessageStatus } from '../../thread-runtime/thread-message.ts';
import { answerPart, compactionPart, distinctToolCallIds } from './answer-part.ts';
import { answerTokens, COMPACTION_LIMIT_FAILURE } from './context-fill.ts';
import {
  asksForSummary,
  chatNoteOf,
  completedAt,
  createdAt,
  type HistoryEntry,
  idsOf,
  isPersonMessage,
  isUnfinished,
  isWrittenSummary,
  readHistory,
} from './session-history.ts';
import { turnFailure } from './turn-failure.ts';

export const CUT_OFF = 'Ассистент остановился посреди ответа.';

/** A session's history as a thread shows it: each message of the person, and the answer to it in one piece. */
export function historyToThreadMessages(entries: readonly unknown[]): readonly MessageRecord[] {
  const messages: MessageRecord[] = [];
  let turn: HistoryEntry[] = [];
  // Without a message before it, or with one that has no askedAt, gatherAnswer gets undefined and
  // uses its default. An empty turn gives null, so two questions in a row get no answer between
  // them.
  const endTurn = (status?: MessageStatus) => {
    const answer = gatherAnswer(turn, messages.at(-1)?.metadata?.custom.askedAt);
    // The given status is spread last and so replaces the answer's own; when it is undefined, the
    // answer keeps what it has.
    if (answer) messages.push({ ...answer, ...(status && { status }) });
    turn = [];
  };
  for (const entry of readHistory(entries)) {
    if (!isPersonMessage(entry)) {
      turn.push(entry);
      continue;
    }
    // Nobody goes on with an answer once the next question is asked.
    const isCutOff = isUnfinished(turn);
    endTurn(isCutOff ? { type: 'incomplete', reason: 'error', error: CUT_OFF } : undefined);
    messages.push(personMessage(entry));
  }
  // The last turn gets no cut-off status even if it is unfinished, because no later question shows
  // that it was abandoned.
  endTurn();
  return messages;
}

/** A note, or a question as the person asked it, without what programs have put beside their words. */
function personMessage(entry: HistoryEntry): MessageRecord {
  const { info, parts } = entry;
  const ids = idsOf(entry);
  const sentAt = createdAt(info);
  const marks = parts.filter(({ type }) => type === 'text').map(({ metadata }) => recordOf(metadata) ?? {});
  // The first readable stamp among the text parts counts; the others are ignored.
  const askedAt = marks.map((mark) => stampOf(mark[ASKED_AT_MARK])).find((stamp) => stamp !== null) ?? null;
  const note = chatNoteOf(parts);
  // Checked before anything else is read, so a note never carries skills or attachments.
  if (note) {
    const content = [{ type: 'text', text: note.text }] as const;
    return { ...ids, role: 'user', content, ...metadataOf({ note: note.kind, sentAt, askedAt }) };
  }
  const texts = parts.flatMap(({ type, text, synthetic }) =>
    type === 'text' && synthetic !== true ? [textOf(text) ?? ''] : [],
  );
  // Only the first text can hold the directive; when it does, that text is dropped from what is
  // shown.
  const directed = parseSkillDirective(texts[0] ?? '');
  const text = texts.slice(directed ? 1 : 0).join('');
  // Whoever changes the text can take those out again that stand in it.
  const named = new Set(skillTokensIn(text, directed ?? []));
  // Only skills that the text doesn't name are listed apart: with a and b directed and b standing
  // in the text, the list is just a.
  const skills = directed?.filter((name) => !named.has(name)) ?? [];
  // The position counts all parts, texts too, so it is unique within the message.
  const attachments = parts.flatMap((part, position) => attachmentOf(part, position) ?? []);
  for (const file of marks.flatMap((mark) => recordsOf(mark[LEFT_OUT_MARK]))) {
    // Put in after the files that were sent, one by one at their recorded places: sent A and B
    // with left-out files at 1 and 3 give A, first, B, second. An unreadable place counts as 0,
    // and one past the end appends.
    attachments.splice(Number(file.place) || 0, 0, leftOutFile(file));
  }
  return {
    ...ids,
    role: 'user',
    content: [{ type: 'text', text }],
    ...(attachments.length > 0 && { attachments }),
    ...metadataOf({ skills: skills.length > 0 ? skills : null, sentAt, askedAt }),
  };
}

/** The engine keeps nothing of such a chip but its text. */
const POINTS_AT_DASHBOARD = /^The (?:person points at (?:one|the whole)|dashboard «)/;

/** A file of a message, as it was attached. Null for one that doesn't travel with the message itself. */
function attachmentOf(part: EngineRecord, position: number): (Attachment & AttachmentFacts) | null {
  const url = part.type === 'file' ? textOf(part.url) : null;
  // Any other address isn't shown as an attachment, and neither is a part that isn't a file.
  if (!url?.startsWith('data:')) return null;
  const name = textOf(part.filename) || 'файл';
  const contentType = textOf(part.mime) || 'application/octet-stream';
  const file = {
    id: textOf(part.id) || `history-file-${position}`,
    name,
    contentType,
    status: { type: 'complete' },
  } as const;
  if (contentType.startsWith('image/')) {
    return { ...file, type: 'image', content: [{ type: 'image', image: url, filename: name }] };
  }
  const contentOf = (data: string) => [{ type: 'file', data, mimeType: contentType, filename: name }] as const;
  if (contentType !== MARKDOWN_MIME) return { ...file, type: 'file', content: contentOf(url) };
  const document = documentFromModel(markdownOfDataUrl(url) ?? '');
  // A document that can't be unwrapped keeps its data as it came and names no file ids.
  if (!document) return { ...file, type: 'document', content: contentOf(url) };
  const { markdown, fileIds } = document;
  // The pattern is tried on the unwrapped markdown. A match changes only the attachment's own
  // contentType; the content inside keeps the markdown type, from which contentOf was built.
  return {
    ...file,
    ...(POINTS_AT_DASHBOARD.test(markdown) && { contentType: BLOCK_CHIP_MIME }),
    type: 'document',
    content: contentOf(markdownDataUrl(markdown)),
    ...(fileIds.length > 0 && { fileIds }),
  };
}

/**
 * Has no content, only the reason in leftOut. The place is part of the id, so two files of the
 * same name stay apart.
 */
function leftOutFile(file: EngineRecord): Attachment & AttachmentFacts {
  const type = file.type === 'image' || file.type === 'document' ? file.type : 'file';
  return {
    id: `left-out-${textOf(file.name)}-${file.place}`,
    type,
    name: textOf(file.name) || 'файл',
    contentType: textOf(file.contentType) ?? '',
    status: { type: 'complete' },
    leftOut: textOf(file.reason) ?? '',
  };
}

/** All that the engine wrote in one turn as one answer, which ends as its last message did. Null before it has begun. */
function gatherAnswer(entries: readonly HistoryEntry[], askedAt = Number.POSITIVE_INFINITY): MessageRecord | null {
  // Told of compactions and of finished tool calls in the order they happened, and asked once at
  // the end whether there were too many.
  const compactions = new CompactionRun();
  const content: MessagePart[] = [];
  let first: EngineRecord | null = null;
  let status: MessageStatus | null = null;
  let finishedAt: number | null = null;
  let usedTokens: number | null = null;
  let requested = false;

  for (const entry of entries) {
    const { kind, info, parts } = entry;
    const id = textOf(info.id) ?? '';
    if (kind === 'prompt' || kind === 'repeated') {
      // Holds until the next prompt, so that the summary entry after this one knows whether the
      // person wanted it.
      requested = asksForSummary(entry);
      if (!requested && parts.some(isCompaction)) compactions.noteCompaction(id);
    }
    if (kind !== 'answer' && kind !== 'summary') continue;
    // Runs before the early continues below, so that a finished call counts whatever else its
    // message holds.
    if (parts.some(isDoneCall)) compactions.noteWork();

    const summary = isWrittenSummary(entry) ? textIn(parts) : '';
    if (summary !== '') {
      content.push(compactionPart(id, summary));
      // Sets the beginning but no finish time, so a turn of nothing but a summary has neither
      // status nor finishedAt, which is what isSummaryAlone in answer-part.ts looks for.
      first ??= info;
      continue;
    }
    // A summary that the person asked for leaves no trace when it fails.
    if (kind === 'summary' && requested) continue;
    // A summary that came out empty adds no parts, but its error and finish time still count
    // below.
    const written = kind === 'answer' ? parts.flatMap((part) => answerPart(part) ?? []) : [];
    const end = endOf(info);
    const completed = completedAt(info);
    // A message with nothing to show, no error and no end yet is skipped, which leaves the
    // previous status and also lets the result be null while the first answer hasn't begun.
    if (written.length === 0 && !end && completed === null) continue;
    first ??= info;
    content.push(...written);
    // Overwritten even with null, so an error followed by a message without one is gone from the
    // answer.
    status = end;
    finishedAt = completed;
    // A message that tells no size keeps the last known count.
    usedTokens = answerTokens(info) ?? usedTokens;
  }

  if (!first) return null;
  // After the loop, so that this failure outranks the last message's own ending.
  if (compactions.over()) status = { type: 'incomplete', reason: 'error', error: COMPACTION_LIMIT_FAILURE };
  const id = textOf(first.id);
  // The answer's sentAt is the earlier of this and askedAt: begun at 1000 and asked at 900 gives
  // 900. The default of infinity leaves 1000, and a null beginning stays null and is dropped by
  // metadataOf.
  const begunAt = createdAt(first);
  return {
    ...(id && { id }),
    role: 'assistant',
    content: distinctToolCallIds(content),
    ...(status && { status }),
    ...metadataOf({ sentAt: begunAt && Math.min(begunAt, askedAt), finishedAt, usedTokens }),
  };
}

/** Also one that was taken back because there had been too many. */
const isCompaction = ({ type, metadata }: EngineRecord) =>
  type === 'compaction' || recordOf(metadata)?.[COMPACTION_LIMIT_MARK] === true;

const isDoneCall = ({ type, state }: EngineRecord) => type === 'tool' && recordOf(state)?.status === 'completed';

/**
 * Joined without a separator; a message without text parts gives '', which the caller takes as no
 * summary.
 */
const textIn = (parts: readonly EngineRecord[]) =>
  parts.flatMap(({ type, text }) => (type === 'text' ? (textOf(text) ?? []) : [])).join('');

/**
 * The engine's abort is an error record too, so it must be recognised before turnFailure words it
 * as a failure.
 */
function endOf(info: EngineRecord): MessageStatus | null {
  if (!recordOf(info.error)) return null;
  if (abortedByEngine(info)) return { type: 'incomplete', reason: 'cancelled' };
  return { type: 'incomplete', reason: 'error', error: turnFailure(info) };
}

/** Without what isn't known, and left out when that is everything. */
function metadataOf(known: Known): Pick<MessageRecord, 'metadata'> {
  // Only null is dropped; a 0 or an empty string counts as known and stays.
  const entries = Object.entries(known).filter(([, value]) => value !== null);
  return entries.length > 0 ? { metadata: { custom: Object.fromEntries(entries) } } : {};
}

/**
 * Lets callers pass null for what they couldn't read, instead of building the object
 * conditionally.
 */
type Known = { readonly [Key in keyof MessageCustom]: MessageCustom[Key] | null };
