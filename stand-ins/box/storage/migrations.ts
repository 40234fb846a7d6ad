import { ACCOUNT_TABLES } from '../accounts/account-tables.ts';
import { GROUP_TABLES } from '../groups/group-tables.ts';
import { REPORT_TABLES } from '../reports/report-tables.ts';

export interface Migration {
  readonly name: string;
  readonly sql: string;
}

/** Applied once each, in this order. What has been committed here is never changed: a later entry mends it. */
export const MIGRATIONS: readonly Migration[] = [ACCOUNT_TABLES, GROUP_TABLES, REPORT_TABLES];
