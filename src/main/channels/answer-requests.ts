/*
 * Turns a table of rows into one async function per channel. A payload passes the row's schema,
 * then goes to `answer` with the app or to `run` with the seated account. What is thrown on the
 * way becomes a refusal, the row's fixed answer or a failed request, depending on the row and on
 * `faults`.
 */
import type { z } from 'zod';
import { IPC_CHANNELS, type RequestKey } from '../../bridge/channels.ts';
import { messageOf } from '../../shared/message-of.ts';
import { refusal } from '../../shared/result.ts';
import type { AccountBlock } from '../account/account-block.ts';
import { AccountUnknown } from '../account/account-seat.ts';
import type { App } from '../app.ts';
import { fileTrouble } from '../data-folder/file-trouble.ts';
import { REQUEST_FAILS, type RequestRows } from './request-row.ts';

export type AnswerRequest = (payload?: unknown) => Promise<unknown>;

/** A row of the table, whatever its channel. */
interface AnyRow {
  readonly takes?: z.ZodType;
  /**
   * A function is called with the first schema message; anything else is the answer itself.
   */
  readonly otherwise?: unknown;
  /**
   * Runs before the wait for the account, so it happens even when nobody turns out to be signed
   * in.
   */
  first?(app: App, request: unknown): void;
  run?(account: AccountBlock, request: unknown, app: App): unknown;
  answer?(app: App, request: unknown): unknown;
  readonly withoutAccount?: unknown;
  readonly onFault?: unknown;
}

/**
 * Gives each channel its answer. Where faults are answered, the page hears of one as of any other refusal; elsewhere its
 * request fails.
 */
export function answerRequests<Key extends RequestKey>(
  app: App,
  rows: Pick<RequestRows, Key>,
  faults: 'answered' | 'thrown',
): Readonly<Record<Key, AnswerRequest>> {
  const answers = (Object.entries(rows) as [Key, AnyRow][]).map(([key, row]) => {
    const answer = async (payload?: unknown) => {
      try {
        // Without `await` a rejection would pass by the catch below.
        return await answerRequest(app, row, payload);
      } catch (error) {
        // Comes before the look at `faults`, so a missing account is answered by the row's own
        // rule in both modes.
        if (error instanceof AccountUnknown) return inVain(row, whyNobody(app));
        const trouble = fileTrouble(error);
        if (faults === 'thrown' && !trouble) throw error;
        app.logger.error(`${IPC_CHANNELS[key]} failed: ${messageOf(error)}`);
        if (faults === 'thrown') throw new Error(trouble, { cause: error });
        return inVain(row, trouble ?? messageOf(error));
      }
    };
    return [key, answer] as const;
  });
  return Object.fromEntries(answers) as Record<Key, AnswerRequest>;
}

async function answerRequest(app: App, row: AnyRow, payload: unknown): Promise<unknown> {
  const read = row.takes?.safeParse(payload);
  if (read && !read.success) {
    const { otherwise } = row;
    return typeof otherwise === 'function' ? otherwise(read.error.issues[0]?.message) : otherwise;
  }
  const request = read ? read.data : payload;
  // Such a row doesn't wait for an account.
  if (row.answer) return row.answer(app, request);
  row.first?.(app, request);
  return row.run?.(await app.accounts.ready(), request, app);
}

/** What a channel answers when nothing came of the request. */
function inVain(row: AnyRow, reason: string): unknown {
  // A row with `run` answers `withoutAccount` for other faults too, where faults are answered.
  const name = row.run ? 'withoutAccount' : 'onFault';
  // Asks for the key, not the value, because a row may give undefined as its answer on purpose.
  if (!(name in row)) return refusal(reason);
  if (row[name] === REQUEST_FAILS) throw new Error(reason);
  return row[name];
}

function whyNobody({ serverLink }: App): string {
  return serverLink.session().state().authenticated
    ? 'Нет связи с сервером Orvanta. Попробуйте ещё раз чуть позже.'
    : 'Войдите в Orvanta, чтобы продолжить.';
}
