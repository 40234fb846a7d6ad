import type { ChatResult } from '../../../shared/chat-result.ts';
import { cutText } from '../../../shared/cut-text.ts';
import type { SessionRef } from '../../../shared/engine-session.ts';
import { success } from '../../../shared/result.ts';
import { type EngineRequests, sessionPath } from '../engine-requests.ts';

const TITLE_MAX_LENGTH = 80;

interface TitledSession extends SessionRef {
  readonly title: string;
}

/** Gives a chat the title that the person writes; a blank one changes nothing. */
export async function setWrittenTitle(requests: EngineRequests, chat: TitledSession): Promise<ChatResult<null>> {
  const title = cutText(chat.title.trim(), TITLE_MAX_LENGTH);
  return title === '' ? success(null) : setTitle(requests, { ...chat, title });
}

export async function setTitle(
  requests: EngineRequests,
  { sessionID, directory, title }: TitledSession,
): Promise<ChatResult<null>> {
  const named = await requests.ask('to set the title', {
    method: 'PATCH',
    path: sessionPath(sessionID),
    query: { directory },
    body: { title },
  });
  return named.ok ? success(null) : named;
}

const ENGINE_FORK = /\s*\(fork #(\d+)\)\s*$/;
const BRANCH = /\s*\(ветка #(\d+)\)$/;

/**
 * What a copied chat is called in place of the engine's title, counted on from the titles that are taken. Null when the
 * engine hasn't numbered it.
 */
export function branchTitle(title: string, taken: readonly string[]): string | null {
  const fork = ENGINE_FORK.exec(title);
  if (!fork) return null;
  const forked = title.slice(0, fork.index);
  const branch = readBranch(forked);
  const { base, number } = branch ?? { base: forked, number: Number(fork[1]) - 1 };
  const numbers = taken.map((other) => branchNumber(other, base) ?? 0);
  return `${base} (ветка #${Math.max(number, ...numbers) + 1})`;
}

function branchNumber(title: string, base: string): number | null {
  const branch = readBranch(title);
  return branch?.base === base ? branch.number : null;
}

function readBranch(title: string): { readonly base: string; readonly number: number } | null {
  const suffix = BRANCH.exec(title);
  return suffix && { base: title.slice(0, suffix.index), number: Number(suffix[1]) };
}
