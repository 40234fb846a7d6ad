/*
 * Keeps at most one live Python process per chat, so that a cell finds the variables that earlier
 * ones left. A call to `start` passes `refusalOf`, claims the chat in the shared `kernels` map,
 * starts a process if none lives and returns the begun cell, while `run` carries on in the
 * background. A new process first replays the journal's cells in `wake`. The outcome goes into the
 * journal, where `find` looks it up later. Every kernel leaves the map through `forget`, whether
 * its process ended, idled too long or failed.
 */
import type { CellResult, CellRunRequest, KernelRefusal } from '../../../src/contract/kernel.ts';
import type { CellJournal, KernelOwner } from './cell-journal.ts';
import { type AnswerCell, type CellOutcome, type ChatPython, startChatPython } from './chat-python.ts';

/** The application waits as long for it, beyond the cell's own time. */
const REPLAY_MS = 10 * 60 * 1000;

interface KernelsOptions {
  readonly journal: CellJournal;
  /** What the organisation gives each person. */
  limits(): { readonly liveKernels: number; readonly cpuMsPerDay: number };
  isDeleted(owner: KernelOwner): boolean;
  answering(owner: KernelOwner): AnswerCell;
  /** How long a process waits for its next cell. */
  idleMs(): number;
}

export interface Kernels {
  /** Resolves as soon as the cell runs. */
  start(owner: KernelOwner, request: CellRunRequest): Promise<CellResult | KernelRefusal>;
  find(owner: KernelOwner, cellId: string): CellResult | null;
  endThoseOfDeletedChats(): void;
  dispose(): Promise<void>;
}

interface Kernel {
  readonly owner: KernelOwner;
  /** Null while it starts. */
  python: ChatPython | null;
  isBusy: boolean;
  /** The latest. */
  cellId?: string;
  work?: Promise<void>;
  idle?: NodeJS.Timeout;
}

/** One Python process for each chat that computes. */
export function createKernels(options: KernelsOptions): Kernels {
  const { journal, limits, isDeleted, answering, idleMs } = options;
  const kernels = new Map<string, Kernel>();
  let isDisposed = false;

  const keyOf = ({ personId, threadId }: KernelOwner) => `${personId} ${threadId}`;
  const forget = (kernel: Kernel) => {
    clearTimeout(kernel.idle);
    // By now the chat may have a newer kernel under the same key, and that one has to stay.
    if (kernels.get(keyOf(kernel.owner)) === kernel) kernels.delete(keyOf(kernel.owner));
  };
  /** The next cell may come before the process is gone: it gets another one. */
  const giveUp = (kernel: Kernel) => {
    forget(kernel);
    kernel.python?.end();
  };

  const startPython = async (kernel: Kernel) => {
    const python = await startChatPython(answering(kernel.owner));
    kernel.python = python;
    void python?.ended.then(() => {
      // By the time this one ends, `wake` may have put another process in its place. A busy kernel
      // stays in the map, because `run` still needs it and forgets it at its own end.
      if (kernel.python !== python) return;
      kernel.python = null;
      if (!kernel.isBusy) forget(kernel);
    });
    // `dispose` couldn't end a process that was still starting, so it is ended here.
    if (isDisposed) python?.end();
    return python;
  };

  /** Gives the new process the variables of the one before. */
  const wake = async (kernel: Kernel, python: ChatPython): Promise<[ChatPython | null, CellResult['wake']]> => {
    const cells = journal.toReplay(kernel.owner);
    const deadline = Date.now() + REPLAY_MS;
    for (const cell of cells) {
      // All replayed cells share one deadline. If the first takes 4 of the 10 minutes, the second
      // gets 6; past the deadline each gets 1 ms, never zero or less.
      const { status } = await python.run({ ...cell, timeoutMs: Math.max(1, deadline - Date.now()) });
      if (status === 'ok') continue;
      // A replay cut off by `dispose` says nothing against the cells, so the journal keeps them
      // for next time.
      if (isDisposed) return [null, null];
      // Half of the variables would be worse than none.
      journal.startAfresh(kernel.owner);
      python.end();
      await python.ended;
      return [await startPython(kernel), { method: 'fresh', detail: `cell ${cell.seq} can't be replayed` }];
    }
    if (cells.length === 0) return [python, { method: 'fresh', detail: '' }];
    return [python, { method: 'replay', detail: `cells: ${cells.length}` }];
  };

  const run = async (kernel: Kernel, isNew: boolean, cell: CellResult, { code, timeoutMs }: CellRunRequest) => {
    const [python, woken] = isNew ? await wake(kernel, kernel.python!) : [kernel.python, null];
    // Taken after `wake`, so the time of a replay isn't counted as the cell's own.
    const begunMs = Date.now();
    const lost: CellOutcome = { status: 'lost', preview: '', cpuMs: 0 };
    const outcome = (await python?.run({ seq: cell.seq, code, timeoutMs })) ?? lost;
    // After such an outcome the process ends. Waiting for it lets the handler in `startPython` set
    // `kernel.python` to null, on which the check below relies.
    if (outcome.status !== 'ok' && outcome.status !== 'error') await python?.ended;
    journal.finish(cell.cellId, outcome, Date.now() - begunMs, woken);
    // What runs anew each time may be what ends it: the chat would never get on.
    const isEnded = isDisposed || isDeleted(kernel.owner);
    if (woken?.method === 'replay' && outcome.status === 'lost' && !isEnded) journal.startAfresh(kernel.owner);
    kernel.isBusy = false;
    if (!kernel.python) return forget(kernel);
    // `unref` keeps a waiting timer from holding the server open.
    kernel.idle = setTimeout(() => giveUp(kernel), idleMs()).unref();
  };

  const refusalOf = (owner: KernelOwner): KernelRefusal | null => {
    const { liveKernels, cpuMsPerDay } = limits();
    // The chat's own kernel doesn't count: with a limit of 2, a person with two live chats can go
    // on in both but can't open a third.
    const others = [...kernels.values()].filter(
      (kernel) => kernel.owner.personId === owner.personId && kernel.owner.threadId !== owner.threadId,
    );
    if (isDeleted(owner)) return 'not_found';
    if (kernels.get(keyOf(owner))?.isBusy) return 'kernel_busy';
    if (others.length >= liveKernels) return 'kernel_quota';
    // The day begins at the server's local midnight.
    if (journal.usedMsSince(owner.personId, new Date().setHours(0, 0, 0, 0)) >= cpuMsPerDay) return 'cpu_quota';
    return null;
  };

  return {
    async start(owner, request) {
      const refusal = refusalOf(owner);
      if (refusal) return refusal;
      const kernel = kernels.get(keyOf(owner)) ?? { owner, python: null, isBusy: true };
      clearTimeout(kernel.idle);
      kernel.isBusy = true;
      // No `await` comes before this line, so a second call for the same chat already finds it
      // busy.
      kernels.set(keyOf(owner), kernel);
      try {
        const isNew = !kernel.python;
        if (isNew && (!(await startPython(kernel)) || isDisposed)) {
          forget(kernel);
          return 'kernel_unavailable';
        }
        const cell = journal.begin(owner, request);
        kernel.cellId = cell.cellId;
        // Not awaited, so the caller gets the cell while it runs. If `run` throws, the kernel is
        // dropped, and a cell still marked as running then shows as lost in `find`.
        kernel.work = run(kernel, isNew, cell, request).catch((error: unknown) => {
          console.error(`The cell ${cell.cellId} failed:`, error);
          giveUp(kernel);
        });
        return cell;
      } catch (error) {
        // As on a full disk: the chat would stay busy.
        giveUp(kernel);
        throw error;
      }
    },
    find(owner, cellId) {
      const cell = journal.find(owner, cellId);
      // The box that ran it has ended.
      const isLost = cell?.status === 'running' && kernels.get(keyOf(owner))?.cellId !== cellId;
      return isLost ? { ...cell, status: 'lost' } : cell;
    },
    endThoseOfDeletedChats() {
      for (const { owner, python } of kernels.values()) if (isDeleted(owner)) python?.end();
    },
    async dispose() {
      isDisposed = true;
      const open = [...kernels.values()];
      // All are told to end before any is waited for, so they shut down side by side.
      for (const { python } of open) python?.end();
      for (const { python, work } of open) {
        await python?.ended;
        await work;
      }
    },
  };
}
