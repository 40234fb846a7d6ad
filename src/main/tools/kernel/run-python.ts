/*
 * Turns one call of the model into a cell on the server and the outcome into text for the model.
 * The arguments are checked first, then the cell is started with a single request and, while it is
 * `running`, read again about once a second until it ends or the time budget is spent. A finished
 * cell gives `output`, even when its code failed; `error` means that there is no result to show.
 * The texts tell the model what to do next, so their wording steers its behaviour.
 */
import { REQUEST_TIMEOUT_MS } from '../../../contract/box-requests.ts';
import type { JsonObject } from '../../../contract/json-object.ts';
import {
  CELL_CODE_MAX_CHARS,
  CELL_TIMEOUT_DEFAULT_MS,
  CELL_TIMEOUT_MAX_MS,
  CELL_TITLE_MAX_CHARS,
  type CellResult,
  type CellRunRequest,
} from '../../../contract/kernel.ts';
import { CELL_TROUBLES } from '../../../shared/cell-troubles.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { BoxKernel, CellAnswer } from '../../server/box-kernel.ts';
import { type Clock, pause } from '../../time/clock.ts';

/**
 * Also part of the most that one round of waiting can take off the budget.
 */
const POLL_MS = 1000;
/** A kernel that has stopped runs its earlier cells first. */
const REPLAY_ALLOWANCE_MS = 600_000;

const MAX_SECONDS = CELL_TIMEOUT_MAX_MS / 1000;

const NO_CODE = `code is required: the Python cell to run, under ${CELL_CODE_MAX_CHARS} characters.`;
const BAD_TITLE = `title must be one short line under ${CELL_TITLE_MAX_CHARS} characters saying what the cell does.`;
const BAD_TIMEOUT = `timeoutSeconds must be a whole number from 1 to ${MAX_SECONDS}.`;
export const TEMPORARY =
  'Nothing was run: this is a temporary chat, and cells are run and kept on the server, which a temporary chat does not use. Answer without run_python, or tell the person that calculations need a regular chat. Do not call it again in this chat.';
export const STILL_RUNNING =
  'The cell is still running on the server and Orvanta stopped waiting for it. Wait a little, then call run_python again: the next cell runs once this one ends.';

/**
 * The type demands a text for every reason a `CellAnswer` can fail with, so a new reason doesn't
 * compile without one. Keep `unreachable` and `lost` apart: after the first a plain retry is fine,
 * after the second the cell may already have changed something.
 */
export const REFUSALS: Readonly<Record<Extract<CellAnswer, { ok: false }>['reason'], string>> = {
  unreachable:
    'Orvanta could not reach the server to run this cell. Try again in a moment; if it keeps failing, answer from the file passport and tell the person the sandbox is unreachable.',
  lost: 'Orvanta lost the answer of the server to this cell: the cell may have run, or may still be running. Before you run it again, look with a short cell at what it has left behind; if that fails too, answer from the file passport and tell the person the sandbox is unreachable.',
  invalid_request: NO_CODE,
  not_found: "This chat's sandbox is not available to this account.",
  kernel_unavailable:
    'The sandbox is not available on this server right now. Answer from the file passport and its slices, and tell the person the sandbox is unavailable.',
  kernel_not_allowed:
    "The sandbox is not enabled for this person's account on this server. Do not call run_python again in this chat: answer from the file passport and its slices, and tell the person the sandbox is unavailable for their account.",
  kernel_busy: 'Another cell of this chat is still running. Wait for it to end, then call run_python again.',
  kernel_quota:
    'Too many sandboxes are running for this person: their other chats hold them. Retrying will not help, do not call run_python again in this turn. Answer from the file passport and its ready slices, and tell the person in one sentence: their other chats hold the sandbox, it frees by itself after about 15 minutes without calculations there, and what could not be done without it.',
  cpu_quota:
    "The person's sandbox time for today is used up. Answer from the file passport and its slices, and tell the person.",
};

export interface PythonCall {
  /** The chat whose kernel runs it. */
  readonly sessionID: string;
  /** As the model gave them. */
  readonly args: JsonObject;
}

/**
 * Aborting `signal` ends the waiting only; the cell may go on running on the server.
 */
export type RunPython = (
  call: PythonCall,
  signal: AbortSignal,
) => Promise<{ readonly output: string } | { readonly error: string }>;

interface RunPythonDeps {
  readonly server: BoxKernel;
  readonly isTemporary: (sessionID: string) => boolean;
  readonly clock: Clock;
}

/** Runs the model's cells on the server. Whoever stops waiting doesn't stop the cell. */
export function createRunPython({ server, isTemporary, clock }: RunPythonDeps): RunPython {
  return async ({ sessionID, args }, signal) => {
    // Comes before the arguments are looked at, so that a temporary chat hears the real obstacle
    // even when its call is malformed too.
    if (isTemporary(sessionID)) return { error: TEMPORARY };
    const request = readArgs(args);
    if (!request.ok) return { error: request.reason };
    // Sent once and never repeated here: after a lost answer, a second start could run the same
    // code twice.
    const started = await server.run(sessionID, request.value, signal);
    if (!started.ok) return { error: REFUSALS[started.reason] };

    let cell = started.value;
    // With the default of 120 seconds this is 120,000 + 600,000 = 720,000 ms, because a replay of
    // earlier cells may come before the cell's own time.
    let leftMs = request.value.timeoutMs + REPLAY_ALLOWANCE_MS;
    // Whether the latest read failed. It decides at the end between "still running" and "may have
    // run".
    let unread = false;
    while (cell.status === 'running') {
      // Tested only while the cell is still `running`, so a result that arrives with the last read
      // is returned even if the budget is gone by then.
      if (leftMs <= 0) return { error: unread ? REFUSALS.lost : STILL_RUNNING };
      // If the computer sleeps for an hour during this round, only `POLL_MS + REQUEST_TIMEOUT_MS`
      // is charged, and the cell can still be read after waking.
      const askedAt = clock.now();
      await pause(POLL_MS, signal, clock);
      // Without this check, one more read would go out after everybody had stopped waiting.
      if (signal.aborted) return { error: STILL_RUNNING };
      const read = await server.cell(sessionID, cell.cellId, signal);
      // Whatever took longer, the computer was asleep.
      leftMs -= Math.min(clock.now() - askedAt, POLL_MS + REQUEST_TIMEOUT_MS);
      // A failed connection says nothing about the cell, so the loop goes on; any other refusal is
      // the server's verdict and ends the wait.
      if (read.ok) {
        cell = read.value;
        unread = false;
      } else if (read.reason === 'unreachable' || read.reason === 'lost') unread = true;
      else return { error: REFUSALS[read.reason] };
    }
    return { output: cellOutput(cell) };
  };
}

/**
 * Checks the model's untyped arguments and stops at the first bad one. The code is sent exactly as
 * given; trimming serves only to detect a blank cell.
 */
function readArgs({ code, title, timeoutSeconds }: JsonObject): Result<CellRunRequest> {
  if (typeof code !== 'string' || code.trim() === '' || code.length > CELL_CODE_MAX_CHARS) return refusal(NO_CODE);
  const given = title ?? '';
  // Becomes `false` for anything but a string, which keeps a wrong type apart from an empty title.
  // The length is measured after the whitespace has collapsed.
  const line = typeof given === 'string' && given.replace(/\s+/g, ' ').trim();
  if (line === false || line.length > CELL_TITLE_MAX_CHARS) return refusal(BAD_TITLE);
  // Null counts as not given, just like undefined.
  const seconds = timeoutSeconds ?? CELL_TIMEOUT_DEFAULT_MS / 1000;
  const valid = typeof seconds === 'number' && Number.isInteger(seconds) && seconds >= 1;
  if (!valid || seconds > MAX_SECONDS) return refusal(BAD_TIMEOUT);
  // Spreading an empty string adds no keys, so a blank title is absent from the request.
  return success({ code, ...(line && { title: line }), timeoutMs: seconds * 1000 });
}

/**
 * Joins up to three lines: what happened to the kernel, what went wrong, and the preview. An empty
 * preview is replaced, so the model never gets an empty result.
 */
function cellOutput({ seq, wake, status, preview }: CellResult): string {
  const trouble = status === 'ok' || status === 'running' ? null : CELL_TROUBLES[status];
  return [wakeLine(seq, wake), trouble, preview || '(no output)'].filter(Boolean).join('\n');
}

/** What has become of the variables of earlier cells. */
function wakeLine(seq: number, wake: CellResult['wake']): string | null {
  if (!wake) return null;
  const { method, detail } = wake;
  switch (method) {
    case 'snapshot':
      return `The kernel had gone to sleep and was restored from its snapshot (${detail}). Variables that could not be saved are gone.`;
    case 'replay':
      return `The kernel had stopped and was rebuilt by replaying the successful cells (${detail}).`;
    case 'fresh':
      // For the first cell there is nothing to report; the null is filtered out by `cellOutput`.
      return seq > 1 ? 'The kernel started afresh: variables from earlier cells are gone. Read the data again.' : null;
  }
}
