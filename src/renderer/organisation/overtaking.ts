import type { AdminOperation } from '../../shared/admin-operations.ts';
import { type Result, refusal, success } from '../../shared/result.ts';
import { callAdmin } from './call-admin.ts';

export const UNCLEAR_ANSWER = 'Сервер ответил непонятно — обновите список';

/** What the server keeps by now: whoever is about to overwrite it looks first at what others have made of it. */
export async function readAnew<List>(
  operation: AdminOperation,
  read: (body: unknown) => List | null,
): Promise<Result<List>> {
  const listed = await callAdmin(operation);
  if (!listed.ok) return refusal(listed.message);
  const list = read(listed.value);
  return list === null ? refusal(UNCLEAR_ANSWER) : success(list);
}

/** Told apart by their text: what is made here has its fields in the same order each time. */
export const same = (left: unknown, right: unknown) => JSON.stringify(left) === JSON.stringify(right);

/** Somebody else has saved what the author doesn't know of, and would overwrite. */
export const isOvertaken = (stored: unknown, known: readonly unknown[]) => !known.some((each) => same(each, stored));
