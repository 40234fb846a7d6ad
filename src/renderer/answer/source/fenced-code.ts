import { withoutClosingRun } from './answer-source.ts';
import { closesTopLevelFence, topLevelFence } from './fences.ts';

interface FencedCode {
  readonly info: string;
  readonly code: string;
  /** Its end is still to come. */
  readonly open: boolean;
}

/** The code of a block that is one fence and nothing else, told without looking at each of its lines. */
export function fencedCode(block: string, growing: boolean): FencedCode | null {
  const firstBreak = block.indexOf('\n');
  const firstLine = block.slice(0, Math.max(0, firstBreak));
  const fence = topLevelFence(firstLine);
  if (!fence || fence.char === '$' || firstLine.startsWith(' ')) return null;
  const info = firstLine.slice(fence.length).trim();
  const body = block.slice(firstBreak + 1).trimEnd();
  const lastLine = body.lastIndexOf('\n') + 1;
  if (closesTopLevelFence(body.slice(lastLine), fence)) return { info, code: body.slice(0, lastLine), open: false };
  const code = block.slice(firstBreak + 1);
  return { info, code: growing ? withoutClosingRun(code, fence) : code, open: growing };
}
