/*
 * Builds the path of an account's engine folder below the data folder.
 */
import { join } from 'node:path';
import { accountIdSchema } from '../../../contract/fields.ts';

/** Where one account keeps its stores. */
export interface AccountPaths {
  readonly engine: string;
}

export function accountPaths(dataFolder: string, accountId: string): AccountPaths {
  // Checked before the join, which would resolve '..' parts and could lead out of the accounts
  // folder.
  if (!accountIdSchema.safeParse(accountId).success) {
    throw new Error('Account id is not usable as a directory name');
  }
  const root = join(dataFolder, 'accounts', accountId);
  return { engine: join(root, 'engine') };
}
