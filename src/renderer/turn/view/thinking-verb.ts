import { hashText } from '../../../shared/hash-text.ts';

export const VERB_INTERVAL_MS = 8000;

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

/** How many whole intervals have passed. */
export function verbInterval(elapsedMs: number): number {
  return Math.max(0, Math.floor(elapsedMs / VERB_INTERVAL_MS));
}

/** What a thinking model is said to do: another verb each interval, and the same ones whenever the answer is drawn anew. */
export function thinkingVerb(seed: string, elapsedMs: number): string {
  const intervals = Math.min(verbInterval(elapsedMs), MAX_INTERVALS);
  let index = 0;
  for (let interval = 1; interval <= intervals; interval++) {
    index = (index + 1 + (hashText(`${seed}#${interval}`) % (VERBS.length - 1))) % VERBS.length;
  }
  return VERBS[index]!;
}

export function isThinkingVerb(label: string): boolean {
  return VERBS.includes(label);
}
