import { createListeners } from '../../../platform/listeners.ts';
import type { HandoffNote } from '../../../shared/cursor-step.ts';
import { pause } from '../../time/clock.ts';

const MAX_NAME_LENGTH = 40;
const MOST_RESTORED = 10_000;
const MOST_NAMED = 10;

/** The button of a page that the agent has left to the person, and what they did about it. */
export class HandoffDesk {
  readonly #onChange: () => void;
  /** The wait is over, with a decision or without. */
  readonly #ends = createListeners();
  #open: string | null = null;
  /** What is told if nothing more comes of the page. */
  #undoing: string | null = null;
  #news: string | null = null;
  #isTaken = false;

  constructor(onChange: () => void) {
    this.#onChange = onChange;
  }

  /** The name of the button that waits for the person. */
  get pending(): string | null {
    return this.#open;
  }

  /** The page has told of it. */
  noted({ state, name, n, left }: HandoffNote): void {
    switch (state) {
      case 'open':
        this.#open = cleanName(name);
        this.#undoing = null;
        this.#news = null;
        break;
      case 'undoing':
        this.#undoing = newsLine('undo', cleanName(name), n, left);
        return;
      case 'withdrawn':
        this.left();
        return;
      case 'ok':
      case 'undo':
        this.#open = null;
        this.#news = newsLine(state, cleanName(name), n, left);
        break;
      default:
        // A site that has broken out of its own world may say anything here.
        return;
    }
    this.#isTaken = false;
    if (this.#news !== null) this.#ends.tell();
    this.#onChange();
  }

  /** The page, or the agent's turn, has ended. */
  left(): void {
    if (this.#open === null) return;
    this.#open = null;
    if (this.#undoing !== null) {
      this.#news = this.#undoing;
      this.#isTaken = false;
    }
    this.#ends.tell();
    this.#onChange();
  }

  /** What the person has decided, for the model and once; else an empty text. */
  take(): string {
    if (this.#news === null || this.#isTaken) return '';
    this.#isTaken = true;
    return this.#news;
  }

  /** The answer with this line has never reached the model. */
  giveBack(line: string): void {
    if (line !== '' && line === this.#news) this.#isTaken = false;
  }

  /** True as soon as there is a decision to take; false when nothing waits for one any more, or the time is over. */
  async decided(signal: AbortSignal, mostMs: number): Promise<boolean> {
    const isDecided = () => this.#news !== null && !this.#isTaken;
    if (isDecided() || this.#open === null) return isDecided();
    const end = new AbortController();
    const stopListening = this.#ends.add(() => end.abort());
    await pause(mostMs, AbortSignal.any([signal, end.signal]));
    stopListening();
    return isDecided();
  }
}

function newsLine(state: 'ok' | 'undo', name: string, restored: unknown, left: unknown): string {
  if (state === 'ok') return `👤 человек нажал «${name}»`;
  const count = Number.isInteger(restored) ? Math.min(Number(restored), MOST_RESTORED) : 0;
  const fields = count > 0 ? ` — возвращены прежние значения полей: ${count}` : '';
  const names = Array.isArray(left) ? left.slice(0, MOST_NAMED).map((field) => `«${cleanName(field)}»`) : [];
  const standing = names.length > 0 ? `${fields ? ';' : ' —'} проверить и поменять вручную: ${names.join(', ')}` : '';
  return `👤 человек отменил ввод у «${name}»${fields}${standing}`;
}

/** It stands between quotes in what the model reads. */
function cleanName(name: unknown): string {
  return String(name ?? '')
    .replace(/[\p{Cc}«»"]/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, MAX_NAME_LENGTH);
}
