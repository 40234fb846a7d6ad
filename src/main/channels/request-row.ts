import type { z } from 'zod';
import type { Answer, Argument, RequestKey } from '../../bridge/channels.ts';
import type { Refusal } from '../../shared/result.ts';
import type { AccountBlock } from '../account/account-block.ts';
import type { App } from '../app.ts';

/** For lists that the page keeps when a request for them fails: any answer would pass for an empty one. */
export const REQUEST_FAILS = Symbol('the request fails');

interface Intake<Key extends RequestKey> {
  /** What the page may send. Without it, what is run checks by itself what it is given. */
  readonly takes?: z.ZodType<Argument<Key>>;
  /** Answers whatever else the page sends; a function is told what is wrong with it. */
  readonly otherwise?: Answer<Key> | ((fault: string) => Answer<Key>);
}

/** Runs in the signed-in account, and stays that account's, whoever signs in later. */
interface AccountRow<Key extends RequestKey> extends Intake<Key> {
  /** Done before the account is waited for. */
  first?(app: App, request: Argument<Key>): void;
  run(account: AccountBlock, request: Argument<Key>, app: App): Answer<Key> | Promise<Answer<Key>>;
  readonly answer?: undefined;
}

/** Needs no account. */
interface ProgramRow<Key extends RequestKey> extends Intake<Key> {
  answer(app: App, request: Argument<Key>): Answer<Key> | Promise<Answer<Key>>;
  readonly run?: undefined;
  /** Answers when it fails, in the chat's channels. */
  readonly onFault?: Answer<Key>;
}

/**
 * Answers while no account is seated, and in the chat's channels also when it fails. Where the page takes a refusal, one
 * that tells why needn't be written down.
 */
type WithoutAccount<Key extends RequestKey> =
  Refusal extends Answer<Key>
    ? { readonly withoutAccount?: Answer<Key> }
    : { readonly withoutAccount: Answer<Key> | typeof REQUEST_FAILS };

/** All that there is to say about a channel on which the page asks. */
export type RequestRow<Key extends RequestKey> = (AccountRow<Key> & WithoutAccount<Key>) | ProgramRow<Key>;

export type RequestRows = { readonly [Key in RequestKey]: RequestRow<Key> };

/** The rows whose keys begin with a group's name. */
export type GroupRows<Group extends string> = Pick<RequestRows, Extract<RequestKey, `${Group}${string}`>>;
