import { TASK_CREATE } from '../../../src/contract/tool-names.ts';
import { type Piece, say } from './piece.ts';
import { tellResults } from './practice-answer.ts';
import type { Turn } from './read-turn.ts';
import { noSuchTool } from './work-through.ts';

const MORNING = '0 9 * * *';

/** What such a task sends when its time has come begins with it. */
export const REMINDER = 'Напоминание: ';

/** How people say when, and how the tool takes it. */
const TIMES: readonly (readonly [said: string, args: (count: number) => object])[] = [
  ['через полчаса', () => ({ inMinutes: 30 })],
  ['через (?:(\\d+) )?минут\\p{L}*', (count) => ({ inMinutes: count })],
  ['через (?:(\\d+) )?час\\p{L}*', (count) => ({ inMinutes: count * 60 })],
  ['кажд\\p{L}+ (?:(\\d+) )?минут\\p{L}*', (count) => ({ everyMinutes: count })],
  ['кажд\\p{L}+ (?:(\\d+) )?час\\p{L}*', (count) => ({ everyMinutes: count * 60 })],
  ['кажд\\p{L}+ (?:утро|день)', () => ({ cron: MORNING })],
  ['кажд\\p{L}+ вечер', () => ({ cron: '0 18 * * *' })],
  ['по будням', () => ({ cron: '0 9 * * 1-5' })],
];
const ANY_TIME = TIMES.map(([said]) => said.replace('(\\d', '(?:\\d')).join('|');

/** «Напомни через час …», «каждое утро проверяй …»: what is only told of such a time asks for nothing. */
export const ASKS_FOR_LATER = `напомни(?:те)?(?=\\P{L}*\\p{L})|(?:${ANY_TIME})(?=\\P{L}+\\p{L}{2,}(?:[йиь]|[йиь]те)(?!\\p{L}))`;

/** Sets up a task for later, as the person has said it. */
export function* schedule({ asked, offeredTools, results }: Turn): Iterable<Piece> {
  const [result] = results;
  if (result) {
    // The id is for the model.
    const told = result.text.replace(/ \(id [^)]*\)/, '');
    return yield* say(told === result.text ? tellResults(results) : `${told} Все задачи видны в разделе «Задачи».`);
  }
  const text = asked.trim().replace(/[\s.!?]+$/, '');
  const time = TIMES.flatMap(([said, args]) => {
    const match = new RegExp(`(?<!\\p{L})(?:${said})(?!\\p{L})`, 'iu').exec(text);
    return match ? [{ words: match[0], args: args(Number(match[1] ?? 1)) }] : [];
  })[0];
  if (!time) return yield* say('Когда напомнить? Напишите, например: «Через час напомни позвонить клиенту».');
  if (!offeredTools.has(TASK_CREATE)) return yield* say(noSuchTool([TASK_CREATE]));
  const what = text
    .replace(time.words, ' ')
    .replace(/(?<!\p{L})(?:пожалуйста|напомни(?:те|шь)?(?:\s+(?:мне|нам))?)(?!\p{L})/giu, ' ')
    .replace(/^\P{L}+|[\s,]+$/gu, '')
    .replace(/\s+/g, ' ');
  const task = what.trim().replace(/^./u, (letter) => letter.toUpperCase()) || 'Напоминание';
  const args = { title: task.slice(0, 70), prompt: `${REMINDER}${task}`, ...time.args };
  yield { call: { tool: TASK_CREATE, args: JSON.stringify(args) } };
}
