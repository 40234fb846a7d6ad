import type { RelayedEvent } from '../../../shared/engine-event.ts';
import type { ReasoningPart, TextPart } from '../../thread-runtime/thread-message.ts';
import { type EngineRecord, recordOf, stampOf, textOf } from './engine-record.ts';

type MessagePart = TextPart | ReasoningPart;

interface HeldPart {
  readonly messageID: string;
  readonly part: MessagePart;
}

interface Stamps {
  readonly created: number | null;
  readonly completed: number | null;
}

export interface TurnTiming {
  readonly startedAt: number | null;
  readonly finishedAt: number | null;
}

/** Folds one turn's engine events into the content of one assistant message. */
export class TurnAccumulator {
  readonly #roles = new Map<string, string>();
  readonly #stamps = new Map<string, Stamps>();
  /** In the order in which the parts were first seen. */
  readonly #parts = new Map<string, HeldPart>();

  ingest({ type, properties }: RelayedEvent): void {
    if (type === 'message.updated') this.#updateMessage(recordOf(properties.info));
    else if (type === 'message.part.updated') this.#updatePart(recordOf(properties.part));
    else if (type === 'message.part.delta') this.#growPart(properties);
  }

  /** A part that has not changed since the last call is the same object again. */
  content(): MessagePart[] {
    const content: MessagePart[] = [];
    for (const { part } of this.#parts.values()) if (part.text !== '') content.push(part);
    return content;
  }

  timing(): TurnTiming {
    let startedAt: number | null = null;
    let finishedAt: number | null = null;
    for (const { created, completed } of this.#stamps.values()) {
      if (created !== null) startedAt = Math.min(created, startedAt ?? created);
      finishedAt = completed;
    }
    return { startedAt, finishedAt };
  }

  #updateMessage(info: EngineRecord | null): void {
    const id = textOf(info?.id);
    const role = textOf(info?.role);
    if (id === null || role === null) return;
    this.#roles.set(id, role);
    if (role !== 'assistant') return;
    const time = recordOf(info?.time);
    const known = this.#stamps.get(id);
    this.#stamps.set(id, {
      created: stampOf(time?.created) ?? known?.created ?? null,
      completed: stampOf(time?.completed) ?? known?.completed ?? null,
    });
  }

  #updatePart(part: EngineRecord | null): void {
    const id = textOf(part?.id);
    const messageID = textOf(part?.messageID);
    if (id === null || messageID === null || this.#roles.get(messageID) !== 'assistant') return;
    const held = this.#parts.get(id)?.part.text ?? '';
    const snapshot = textOf(part?.text) ?? held;
    // A late, shorter snapshot must not cut what deltas already grew.
    const text = snapshot.length >= held.length ? snapshot : held;
    if (part?.type === 'text') this.#parts.set(id, { messageID, part: { type: 'text', text } });
    else if (part?.type === 'reasoning') {
      this.#parts.set(id, { messageID, part: reasoningPart(text, partDurationMs(part)) });
    }
  }

  #growPart({ messageID, partID, delta }: EngineRecord): void {
    const held = this.#parts.get(textOf(partID) ?? '');
    const more = textOf(delta);
    if (!held || !more || held.messageID !== messageID) return;
    this.#parts.set(String(partID), { ...held, part: { ...held.part, text: held.part.text + more } });
  }
}

function reasoningPart(text: string, durationMs: number | null): MessagePart {
  return { type: 'reasoning', text, ...(durationMs !== null && { durationMs }) };
}

function partDurationMs(part: EngineRecord): number | null {
  const { start, end } = recordOf(part.time) ?? {};
  return typeof start === 'number' && typeof end === 'number' && end >= start ? end - start : null;
}
