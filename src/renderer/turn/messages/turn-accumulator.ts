import { CompactionRun } from '../../../shared/compaction-run.ts';
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { createPictureLifter, type PictureLifter } from '../../answer/markdown/embedded-pictures.ts';
import { type EngineRecord, recordOf, stampOf, textOf } from '../../engine/engine-record.ts';
import type { MessagePart } from '../../thread-runtime/thread-message.ts';
import { answerPart, compactionPart, saidAfterThinking } from './answer-part.ts';
import { answerTokens } from './context-fill.ts';

/** A place in the answer. Its part is made when it is asked for, and stays the same object until it has to change. */
interface Place {
  part: MessagePart | null;
  readonly read: () => MessagePart | null;
}

interface HeldPart {
  readonly messageID: string;
  /** Where it shows. */
  readonly place: Place;
  snapshot: EngineRecord;
  /** The deltas may have grown it beyond the snapshot. */
  text: string;
  lifter: PictureLifter;
}

/** The engine's summary of the conversation so far, which stands in the answer as one part. */
interface Summary {
  readonly place: Place;
  readonly texts: HeldPart[];
  written: boolean;
}

export interface TurnTiming {
  readonly startedAt: number | null;
  readonly finishedAt: number | null;
}

/** Folds one turn's engine events into the content of one assistant message. */
export class TurnAccumulator {
  /** When each of the engine's answers ended, or null; in the order in which they were first seen. */
  readonly #ends = new Map<string, number | null>();
  readonly #summaries = new Map<string, Summary>();
  readonly #parts = new Map<string, HeldPart>();
  readonly #places: Place[] = [];
  readonly #compactions = new CompactionRun();
  #startedAt: number | null = null;
  #usedTokens: number | null = null;

  ingest({ type, properties }: RelayedEvent): void {
    if (type === 'message.part.delta') this.#growPart(properties);
    else if (type === 'message.part.updated') this.#updatePart(recordOf(properties.part) ?? {});
    else if (type === 'message.part.removed') this.#removePart(properties);
    else if (type === 'message.updated') this.#updateMessage(recordOf(properties.info) ?? {});
  }

  /** What the history has of the turn. Parts that it lacks were taken back while nobody listened. */
  replay(recorded: readonly RelayedEvent[]): void {
    const known = new Set(recorded.map(({ properties }) => recordOf(properties.part)?.id));
    for (const partID of this.#parts.keys()) if (!known.has(partID)) this.#removePart({ partID });
    for (const event of recorded) this.ingest(event);
  }

  /** A part that has not changed since the last call is the same object again. */
  content(): MessagePart[] {
    const content: MessagePart[] = [];
    for (const place of this.#places) {
      place.part ??= place.read();
      if (place.part) content.push(place.part);
    }
    return content;
  }

  timing(): TurnTiming {
    return { startedAt: this.#startedAt, finishedAt: [...this.#ends.values()].at(-1) ?? null };
  }

  /** What the conversation takes of the model's window, as far as the engine has told. */
  usedTokens(): number | null {
    return this.#usedTokens;
  }

  /** Summing the conversation up leads nowhere: it doesn't fit even so. */
  overCompactionLimit(): boolean {
    return this.#compactions.over();
  }

  #updateMessage(info: EngineRecord): void {
    const id = textOf(info.id);
    if (id === null || info.role !== 'assistant') return;
    const time = recordOf(info.time);
    const created = stampOf(time?.created);
    const completed = stampOf(time?.completed);
    if (created !== null) this.#startedAt = Math.min(created, this.#startedAt ?? created);
    if (info.summary === true) {
      const summary = this.#summaries.get(id) ?? this.#addSummary(id);
      summary.written = completed !== null && !recordOf(info.error);
      summary.place.part = null;
      return;
    }
    this.#usedTokens = answerTokens(info) ?? this.#usedTokens;
    this.#ends.set(id, completed ?? this.#ends.get(id) ?? null);
  }

  #updatePart(part: EngineRecord): void {
    const id = textOf(part.id);
    const messageID = textOf(part.messageID);
    if (id === null || messageID === null) return;
    if (part.type === 'compaction') this.#compactions.noteCompaction(messageID);
    if (part.type === 'tool' && recordOf(part.state)?.status === 'completed') this.#compactions.noteWork();
    const held = this.#parts.get(id) ?? this.#addPart(id, messageID, part);
    if (!held) return;
    const text = textOf(part.text) ?? held.text;
    // Deltas may already have grown more than a late snapshot has. One that ended is whole: a second attempt may be shorter.
    const isWhole = stampOf(recordOf(part.time)?.end) !== null;
    const changed = (isWhole || text.length >= held.text.length) && text !== held.text;
    if (changed) replaceText(held, text);
    // Of a text, nothing else shows.
    if (changed || part.type !== 'text') held.place.part = null;
    held.snapshot = part;
  }

  #growPart({ messageID, partID, delta }: EngineRecord): void {
    const held = this.#parts.get(textOf(partID) ?? '');
    const more = textOf(delta);
    if (!held || !more || held.messageID !== messageID || held.snapshot.type === 'tool') return;
    growText(held, more);
    held.place.part = null;
  }

  /** The model's attempt that it belonged to was cut off, and the next one has no use for it. */
  #removePart({ partID }: EngineRecord): void {
    const held = this.#parts.get(textOf(partID) ?? '');
    if (!held) return;
    held.snapshot = {};
    replaceText(held, '');
    held.place.part = null;
  }

  #addSummary(messageID: string): Summary {
    const texts: HeldPart[] = [];
    const place = this.#addPlace(() => {
      const text = summary.written ? texts.map((part) => part.text).join('') : '';
      return text === '' ? null : compactionPart(messageID, text);
    });
    const summary: Summary = { place, texts, written: false };
    this.#summaries.set(messageID, summary);
    return summary;
  }

  /** Null for what an answer doesn't show. */
  #addPart(id: string, messageID: string, snapshot: EngineRecord): HeldPart | null {
    const summary = this.#summaries.get(messageID);
    const shows = summary ? snapshot.type === 'text' : this.#ends.has(messageID) && SHOWN.has(snapshot.type);
    if (!shows) return null;
    const place = summary?.place ?? this.#addPlace(() => readPart(held));
    const held: HeldPart = { messageID, place, snapshot, text: '', lifter: createPictureLifter() };
    summary?.texts.push(held);
    this.#parts.set(id, held);
    return held;
  }

  #addPlace(read: Place['read']): Place {
    const place: Place = { part: null, read };
    this.#places.push(place);
    return place;
  }
}

const SHOWN = new Set<unknown>(['text', 'reasoning', 'tool']);

function growText(held: HeldPart, more: string): void {
  held.text += more;
  held.lifter.add(more);
}

function replaceText(held: HeldPart, text: string): void {
  held.text = '';
  held.lifter = createPictureLifter();
  growText(held, text);
}

function readPart({ snapshot, text, lifter }: HeldPart): MessagePart | null {
  const lifted = lifter.lifted();
  if (lifted.pictures.length === 0) return answerPart(snapshot, text);
  // With its pictures the text is large, and whoever looks into it copies it whole, at every word.
  const markdown = saidAfterThinking(lifted.markdown);
  const part = answerPart(snapshot, text, markdown === lifted.markdown ? text : saidAfterThinking(text));
  return part?.type === 'text' ? { ...part, lifted: { ...lifted, markdown } } : part;
}
