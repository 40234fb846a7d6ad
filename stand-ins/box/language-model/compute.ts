/*
 * Answers a sum in two turns: while the turn has no results it yields a call with the sum as
 * Python code, and once there is one it yields the reply as text. Nothing is kept between the two,
 * so the sum is cut out of the words anew each time.
 */
import { RUN_PYTHON } from '../../../src/contract/tool-names.ts';
import { type Piece, say } from './piece.ts';
import { tellResults } from './practice-answer.ts';
import type { Turn } from './read-turn.ts';
import { noSuchTool } from './work-through.ts';

/** How people write a sum, and how Python does. */
const SPELLINGS: readonly (readonly [RegExp, string])[] = [
  [/(?<=\d)\s(?=\d{3}(?!\d))/g, ''],
  [/(?<=\d),(?=\d)/g, '.'],
  [/[×·]/g, '*'],
  [/[÷:]/g, '/'],
  [/[−–—]/g, '-'],
  [/\^/g, '**'],
];

/** Has the chat's sandbox work out a sum. */
export function* compute(said: string, { offeredTools, results }: Turn): Iterable<Piece> {
  const sum = said.replace(/^[\s:]+|[\s=?!.]+$/g, '');
  const [result] = results;
  if (!offeredTools.has(RUN_PYTHON)) yield* say(noSuchTool([RUN_PYTHON]));
  else if (!result) {
    // In this order "1 250,5 × 4" loses its space, gets a point for its comma and ends as "1250.5
    // * 4".
    const code = SPELLINGS.reduce((text, [written, inPython]) => text.replace(written, inPython), sum);
    yield { call: { tool: RUN_PYTHON, args: JSON.stringify({ title: `Считаю ${sum}`, code }) } };
  } else
    yield* say(
      /^-?[\d.e+-]+$/.test(result.text) ? `${sum} = **${result.text.replace('.', ',')}**` : tellResults(results),
    );
}
