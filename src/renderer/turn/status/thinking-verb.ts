import { useEffect, useReducer } from 'react';
import { hashText } from '../../../shared/hash-text.ts';

const VERB_INTERVAL_MS = 8000;

const VERBS = [
  'Думаю…',
  'Анализирую…',
  'Разбираюсь…',
  'Изучаю…',
  'Сопоставляю…',
  'Погружаюсь…',
  'Взвешиваю…',
  'Прикидываю…',
  'Обдумываю…',
  'Размышляю…',
  'Вникаю…',
  'Сверяю…',
  'Ищу решение…',
  'Собираю мысли…',
];

/** A day of them: a start that a wrong clock has put into the far past mustn't cost millions of steps. */
const MAX_INTERVALS = 10_800;

/** What a thinking model is said to do: another verb each interval, and the same ones whenever the answer is drawn anew. */
export function thinkingVerb(seed: string, elapsedMs: number): string {
  const intervals = Math.min(intervalsIn(elapsedMs), MAX_INTERVALS);
  let index = 0;
  for (let interval = 1; interval <= intervals; interval++) {
    index = (index + 1 + (hashText(`${seed}#${interval}`) % (VERBS.length - 1))) % VERBS.length;
  }
  return VERBS[index]!;
}

export function isThinkingVerb(label: string): boolean {
  return VERBS.includes(label);
}

/** How long an answer has been thought about, in steps at which the verb changes. */
export function thinkingElapsed(startedAt: number | null, now: number): number {
  return startedAt === null ? 0 : intervalsIn(now - startedAt) * VERB_INTERVAL_MS;
}

function intervalsIn(elapsedMs: number): number {
  return Math.max(0, Math.floor(elapsedMs / VERB_INTERVAL_MS));
}

/** Draws the component again whenever another verb is due. */
export function useThinkingWake(startedAt: number | null, active: boolean): void {
  const [woken, wake] = useReducer((count: number) => count + 1, 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each wake sets the next timer
  useEffect(() => {
    if (!active || startedAt === null) return;
    const passed = Math.max(0, Date.now() - startedAt);
    const timer = setTimeout(wake, VERB_INTERVAL_MS - (passed % VERB_INTERVAL_MS));
    return () => clearTimeout(timer);
  }, [startedAt, active, woken]);
}
