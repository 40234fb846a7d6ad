/*
 * Keeps the Python cells of chats in the table kernel_cells. A cell is written by begin before it
 * runs and completed by finish, and find gives it back in the shape of the contract. The mark
 * `kept` decides which cells toReplay returns: finish sets it for a cell that ended well, and
 * startAfresh clears it for the whole chat.
 */
import type { CellResult, CellRunRequest } from '../../../src/contract/kernel.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { newIdentifier } from '../storage/new-identifier.ts';
import type { CellOutcome } from './chat-python.ts';

/** A chat's first cells run before the box knows the chat, so it is named by its person, too. */
export interface KernelOwner {
  readonly personId: string;
  readonly threadId: string;
}

interface CellRow extends Omit<CellResult, 'wake' | 'cellId'> {
  readonly id: string;
  readonly wake: string | null;
}

/**
 * Its two placeholders take the person first and then the thread, in each statement that uses it.
 */
const OF_CHAT = 'person_id = ? AND thread_id = ?';

/** The cells of every chat, with their results. */
export function createCellJournal(database: BoxDatabase) {
  // Asks for the owner along with the cell, so somebody else's cell is null just like one that
  // doesn't exist.
  const find = ({ personId, threadId }: KernelOwner, cellId: string): CellResult | null => {
    const row = database.first<CellRow>(
      `SELECT id, seq, title, status, preview, ms, wake FROM kernel_cells WHERE ${OF_CHAT} AND id = ?`,
      ...[personId, threadId, cellId],
    );
    if (!row) return null;
    const { id, wake, ...cell } = row;
    return { ...cell, cellId: id, wake: wake === null ? null : JSON.parse(wake) };
  };
  return {
    find,
    begin(owner: KernelOwner, { code, title }: CellRunRequest): CellResult {
      const cellId = newIdentifier();
      // max() without GROUP BY yields one row even for a chat without cells, so the first cell
      // gets 1 + 0 = 1, and one after seq 3 gets 4. The owner is passed twice: for the new row and
      // for the condition.
      database.run(
        `INSERT INTO kernel_cells (id, person_id, thread_id, seq, code, title, begun_ms)
         SELECT ?, ?, ?, 1 + coalesce(max(seq), 0), ?, ?, ? FROM kernel_cells WHERE ${OF_CHAT}`,
        ...[cellId, owner.personId, owner.threadId, code, title ?? null, Date.now(), owner.personId, owner.threadId],
      );
      return find(owner, cellId)!;
    },
    finish(cellId: string, { status, preview, cpuMs }: CellOutcome, ms: number | null, wake: CellResult['wake']): void {
      // A null wake stays a NULL of the database, which find tells from JSON. Just an "ok" cell is
      // kept for replay.
      database.run(
        'UPDATE kernel_cells SET status = ?, preview = ?, cpu_ms = ?, ms = ?, wake = ?, kept = ? WHERE id = ?',
        ...[status, preview, cpuMs, ms, wake && JSON.stringify(wake), status === 'ok' ? 1 : 0, cellId],
      );
    },
    /** What builds the chat's variables anew, oldest first. */
    toReplay: ({ personId, threadId }: KernelOwner) =>
      database.all<{ seq: number; code: string }>(
        `SELECT seq, code FROM kernel_cells WHERE ${OF_CHAT} AND kept ORDER BY seq`,
        ...[personId, threadId],
      ),
    /** From now on the variables begin with the next cell. */
    startAfresh: ({ personId, threadId }: KernelOwner) =>
      void database.run(`UPDATE kernel_cells SET kept = 0 WHERE ${OF_CHAT}`, personId, threadId),
    // A cell counts by its beginning: one begun before sinceMs adds nothing, even if it ended
    // later. With no cells the sum is 0.
    usedMsSince: (personId: string, sinceMs: number) =>
      database.first<{ ms: number }>(
        'SELECT coalesce(sum(cpu_ms), 0) AS ms FROM kernel_cells WHERE person_id = ? AND begun_ms >= ?',
        ...[personId, sinceMs],
      )!.ms,
  };
}

export type CellJournal = ReturnType<typeof createCellJournal>;
