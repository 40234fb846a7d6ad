import { messageOf } from '../../../src/shared/message-of.ts';

export interface SpokenCall {
  readonly tool: string;
  /** As the person wrote them. */
  readonly args: string;
  /** Why they can't be read. */
  readonly problem: string | null;
}

export interface SpokenCalls {
  readonly calls: readonly SpokenCall[];
  /** All in one step, not one after another. */
  readonly together: boolean;
}

const CALL = /^[^\p{L}\n]*вызови(?:те)?[^\p{L}\n{]+([\w-]+)[^\p{L}\p{N}\n{]*/gimu;
const TOGETHER = /^[^\p{L}\n]*вызови(?:те)?\s+(?:вс[её]\s+)?вместе(?!\p{L})/imu;
const OBJECT_START = /\s*(?=\{)/y;

/** Reads lines such as `вызови read {"filePath": "a.md"}`, whose arguments may go on over the next ones. */
export function readSpokenCalls(text: string): SpokenCalls {
  const calls: SpokenCall[] = [];
  CALL.lastIndex = 0;
  for (let match = CALL.exec(text); match; match = CALL.exec(text)) {
    OBJECT_START.lastIndex = CALL.lastIndex;
    const args = OBJECT_START.test(text) ? objectAt(text, OBJECT_START.lastIndex) : '';
    if (args) CALL.lastIndex = OBJECT_START.lastIndex + args.length;
    calls.push({ tool: match[1]!, ...readArguments(args) });
  }
  return { calls, together: TOGETHER.test(text) };
}

/** From a brace to the one that closes it, or to the end. */
function objectAt(text: string, start: number): string {
  let depth = 0;
  // A text in quotes may hold braces and quotes of its own.
  for (const { 0: mark, index } of text.slice(start).matchAll(/"(?:\\.|[^"\\])*"|[{}]/gs)) {
    if (mark === '{') depth += 1;
    if (mark === '}') depth -= 1;
    if (depth === 0) return text.slice(start, start + index + 1);
  }
  return text.slice(start);
}

function readArguments(args: string): Pick<SpokenCall, 'args' | 'problem'> {
  if (!args) return { args: '{}', problem: null };
  // Some keyboards turn straight quotes into printed ones.
  const variants = [args, args.replace(/[“”„«»]/g, '"')];
  let problem = '';
  for (const variant of variants) {
    try {
      JSON.parse(variant);
      return { args: variant, problem: null };
    } catch (error) {
      problem ||= messageOf(error);
    }
  }
  return { args, problem };
}
