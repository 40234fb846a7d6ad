import type { StepParams } from '../../shared/cursor-step.ts';

/** Where the cursor goes or stays. "here": it is left where it is. */
export type Place = 'target' | 'field' | 'caret' | 'focus' | 'thumb' | 'rangeThumb' | 'selStart' | 'selCursor' | 'here';

export type EventName =
  | 'click'
  | 'press'
  | 'release'
  | 'focus'
  | 'char'
  | 'paste'
  | 'dragStart'
  | 'dragMove'
  | 'dragEnd'
  | 'scroll'
  | 'select'
  | 'slide'
  | 'choose'
  | 'handoff'
  | 'keyBadge'
  | 'keyPress';

/** A stretch of a step. Times in seconds. */
export interface Phase {
  /** "fly": to its place; "stay": there. */
  readonly kind: 'fly' | 'stay';
  readonly label: string;
  readonly dur: number | ((params: StepParams, characters: number) => number);
  /** Unless given, that of the phase before; of the first one, the target. */
  readonly at?: Place;
  readonly size?: 'big' | 'small';
  readonly fade?: 'in' | 'out';
  /** Appears at its place, in place of flying there. */
  readonly spawn?: true;
  /** Share of its end in which it already leans towards what comes next. */
  readonly lead?: number;
  /** How deep it dips as it touches. */
  readonly tap?: number;
  readonly ring?: true;
  /** What the body does meanwhile. */
  readonly body?: 'charge' | 'release' | 'think' | 'pulse';
  readonly event?: EventName;
  readonly perCharacter?: true;
  /** Ends early by that. */
  readonly until?: 'human' | 'element' | 'signal';
  /** It takes its time also where nobody sees the cursor. */
  readonly live?: true;
  /** For a step without a target: its duration there, or no such phase. */
  readonly free?: number | 'skip';
}

const seconds = (value: unknown) => Math.max(0, Number(value) || 0);

const PRIMITIVES: Readonly<Record<string, readonly Phase[]>> = {
  show: [
    { kind: 'stay', label: 'Появление', dur: 0.9, at: 'target', size: 'big', fade: 'in', spawn: true, lead: 0.35 },
  ],
  hide: [
    { kind: 'stay', label: 'Исчезновение', dur: 1.1, at: 'here', fade: 'out' },
    { kind: 'stay', label: 'Пауза', dur: 0.6, at: 'here' },
  ],
  click: [
    { kind: 'fly', label: 'Подлёт', dur: 0.9, at: 'target', size: 'small' },
    { kind: 'stay', label: 'Касание', dur: 0.3, size: 'small', tap: 0.3, ring: true, event: 'click' },
    { kind: 'stay', label: 'Волна', dur: 0.35, size: 'small', lead: 0.35 },
  ],
  hold: [
    { kind: 'fly', label: 'Подлёт', dur: 0.9, at: 'target', size: 'small' },
    { kind: 'stay', label: 'Касание', dur: 0.3, size: 'small', tap: 0.3, ring: true, event: 'press' },
    {
      kind: 'stay',
      label: 'Сжатие',
      dur: ({ ms = 2000 }) => seconds(ms) / 1000,
      size: 'small',
      body: 'charge',
      live: true,
    },
    { kind: 'stay', label: 'Распрямление', dur: 0.5, size: 'small', body: 'release', event: 'release', lead: 0.3 },
  ],
  scroll: [
    { kind: 'fly', label: 'Захват', dur: 0.7, at: 'thumb', size: 'small' },
    {
      kind: 'stay',
      label: 'Прокрутка',
      dur: ({ dur = 1.1 }) => seconds(dur),
      at: 'thumb',
      size: 'small',
      event: 'scroll',
    },
    { kind: 'stay', label: 'Отпускание', dur: 0.35, at: 'thumb', size: 'small', lead: 0.35 },
  ],
  type: [
    { kind: 'fly', label: 'Подлёт', dur: 0.85, at: 'field', size: 'small' },
    { kind: 'stay', label: 'Касание', dur: 0.3, at: 'field', size: 'small', tap: 0.3, ring: true, event: 'focus' },
    {
      kind: 'stay',
      label: 'Символы',
      dur: 0.06,
      at: 'caret',
      size: 'small',
      tap: 0.135,
      event: 'char',
      perCharacter: true,
    },
  ],
  think: [{ kind: 'stay', label: 'Мысль', dur: Number.POSITIVE_INFINITY, at: 'here', size: 'big', body: 'think' }],
  handoff: [
    { kind: 'stay', label: 'Проверка', dur: 0.5, size: 'small' },
    { kind: 'stay', label: 'Исчезновение', dur: 0.8, size: 'small', event: 'handoff', fade: 'out' },
    { kind: 'stay', label: 'Ожидание', dur: Number.POSITIVE_INFINITY, until: 'human' },
  ],
  select: [
    { kind: 'fly', label: 'Подлёт', dur: 0.7, at: 'selStart', size: 'small' },
    { kind: 'stay', label: 'Касание', dur: 0.25, at: 'selStart', size: 'small', tap: 0.135 },
    {
      kind: 'stay',
      label: 'Протяжка',
      dur: (_, characters) => Math.min(characters * 0.028, 3),
      at: 'selCursor',
      size: 'small',
      event: 'select',
    },
    { kind: 'stay', label: 'Фиксация', dur: 0.6, at: 'selCursor', size: 'small', lead: 0.3 },
  ],
  drag: [
    { kind: 'fly', label: 'Подлёт', dur: 0.7, at: 'target', size: 'small' },
    { kind: 'stay', label: 'Захват', dur: 0.2, size: 'small', tap: 0.3, event: 'dragStart' },
    { kind: 'stay', label: 'Перенос', dur: 0.6, at: 'here', size: 'small', event: 'dragMove' },
    { kind: 'stay', label: 'Отпускание', dur: 0.2, at: 'here', size: 'small', tap: 0.2, event: 'dragEnd', lead: 0.3 },
  ],
  choose: [
    { kind: 'fly', label: 'Подлёт', dur: 0.8, at: 'field', size: 'small' },
    { kind: 'stay', label: 'Касание', dur: 0.3, at: 'field', size: 'small', tap: 0.3, ring: true },
    { kind: 'stay', label: 'Выбор', dur: 0.45, at: 'field', size: 'small', tap: 0.2, event: 'choose', lead: 0.3 },
  ],
  slide: [
    { kind: 'fly', label: 'Подлёт', dur: 0.8, at: 'rangeThumb', size: 'small' },
    { kind: 'stay', label: 'Касание', dur: 0.25, at: 'rangeThumb', size: 'small', tap: 0.3, ring: true },
    { kind: 'stay', label: 'Протяжка', dur: 0.8, at: 'rangeThumb', size: 'small', event: 'slide' },
    { kind: 'stay', label: 'Отпускание', dur: 0.3, at: 'rangeThumb', size: 'small', lead: 0.3 },
  ],
  key: [
    { kind: 'fly', label: 'Подлёт', dur: 0.6, at: 'focus', size: 'small', free: 0.4 },
    {
      kind: 'stay',
      label: 'Касание',
      dur: 0.25,
      at: 'focus',
      size: 'small',
      tap: 0.3,
      ring: true,
      event: 'click',
      free: 'skip',
    },
    { kind: 'stay', label: 'Клавиша', dur: 0.4, at: 'focus', size: 'small', event: 'keyBadge' },
    { kind: 'stay', label: 'Нажатие', dur: 0.15, at: 'focus', size: 'small', tap: 0.2, event: 'keyPress', lead: 0.3 },
  ],
  wait: [{ kind: 'stay', label: 'Пауза', dur: ({ sec = 1 }) => seconds(sec), at: 'here', live: true }],
  waitFor: [
    {
      kind: 'stay',
      label: 'Ждём элемент',
      dur: ({ timeout = 10 }) => seconds(timeout),
      at: 'here',
      until: 'element',
    },
  ],
  /** Its target is scrolled into view. */
  reveal: [],
  /** While a page loads more of itself. */
  loading: [
    {
      kind: 'stay',
      label: 'Догрузка',
      dur: Number.POSITIVE_INFINITY,
      at: 'thumb',
      size: 'small',
      body: 'pulse',
      until: 'signal',
    },
  ],
};

export function phasesOf(primitive: string): readonly Phase[] {
  const phases = Object.hasOwn(PRIMITIVES, primitive) ? PRIMITIVES[primitive] : undefined;
  if (!phases) throw new Error(`Unknown primitive: ${primitive}`);
  return phases;
}

/** In place of the single characters of a long text. */
export const PASTE: Phase = {
  kind: 'stay',
  label: 'Вставка',
  dur: 0.35,
  at: 'caret',
  size: 'small',
  tap: 0.3,
  event: 'paste',
};

/** What follows one another quickly while the agent acts. */
export const SERIES = /^(?:click|type|choose|slide|drag|key)$/;

/** Steps whose target must be seen. */
export const REVEALED = /^(?:click|type|choose|slide|hold|select|handoff|key|drag|reveal)$/;
