import { REQUEST_TIMEOUT_MS } from '../../contract/box-requests.ts';
import {
  type CellResult,
  type CellRunRequest,
  cellResultSchema,
  KERNEL_REFUSALS,
  type KernelRefusal,
  kernelCellPath,
  kernelCellsPath,
} from '../../contract/kernel.ts';
import { jsonObjectIn } from '../../shared/json-object-in.ts';
import { type Result, refusal, success } from '../../shared/result.ts';
import { type BoxAccess, type BoxRequest, boxFetch, pathOf } from './box-fetch.ts';
import { bytesWithin } from './bytes-within.ts';

/** The server may answer a start only when the cell has ended. */
const RUN_SLACK_MS = 60_000;
const ANSWER_MAX_BYTES = 4 * 1024 * 1024;

/** `lost`: the server may have done what was asked, but its answer is missing or can't be read. */
export type CellAnswer = Result<CellResult, KernelRefusal | 'unreachable' | 'lost'>;

/** Where the chats' Python cells run. */
export interface BoxKernel {
  run(threadId: string, request: CellRunRequest, signal: AbortSignal): Promise<CellAnswer>;
  cell(threadId: string, cellId: string, signal: AbortSignal): Promise<CellAnswer>;
}

export function boxKernel(access: BoxAccess): BoxKernel {
  const ask = async (path: () => string, request: Omit<BoxRequest, 'path'>): Promise<CellAnswer> => {
    const named = pathOf(path);
    if (named === null) return refusal('unreachable');
    const answer = await boxFetch(access, { ...request, path: named }, readWithinLimit);
    if (answer.outcome === 'no_session') return refusal('unreachable');
    if (answer.outcome === 'unreachable') return refusal(answer.mayBeDone ? 'lost' : 'unreachable');
    const { status, body } = answer;
    if (status === 200 || status === 202) {
      const cell = cellResultSchema.safeParse(body);
      return cell.success ? success(cell.data) : refusal('lost');
    }
    const code = KERNEL_REFUSALS.find((known) => known === body?.error);
    return refusal(code ?? (BROKEN_OFF.has(status) ? 'lost' : 'unreachable'));
  };

  return {
    run: (threadId, request, signal) =>
      ask(() => kernelCellsPath(threadId), {
        method: 'POST',
        json: request,
        timeoutMs: request.timeoutMs + RUN_SLACK_MS,
        signal,
      }),
    cell: (threadId, cellId, signal) =>
      ask(() => kernelCellPath(threadId, cellId), { timeoutMs: REQUEST_TIMEOUT_MS, signal }),
  };
}

/** With these a server, or a proxy before it, gives up on what it may have begun. */
const BROKEN_OFF: ReadonlySet<number> = new Set([500, 502, 504]);

async function readWithinLimit(answer: Response) {
  const bytes = await bytesWithin(ANSWER_MAX_BYTES, answer);
  return bytes && jsonObjectIn(Buffer.from(bytes).toString());
}
