import { CATALOGUE_TABLES } from './access/catalogue-tables.ts';
import { ACCOUNT_TABLES, OWNER_TABLES } from './accounts/account-tables.ts';
import { EXPORT_TABLES } from './application/export-tables.ts';
import { CONNECTOR_TABLES } from './connectors/connector-tables.ts';
import { SERVICE_TABLES } from './connectors/services/service-tables.ts';
import { DASHBOARD_TABLES } from './dashboards/dashboard-tables.ts';
import { FILE_TABLES } from './files/file-tables.ts';
import { GROUP_TABLES, MEMBERSHIP_ORIGIN } from './groups/group-tables.ts';
import { MODEL_TABLES } from './models/model-tables.ts';
import { REPORT_TABLES } from './reports/report-tables.ts';
import { SKILL_TABLES } from './skills/skill-tables.ts';
import type { Migration } from './storage/box-database.ts';
import { THREAD_TABLES } from './threads/thread-tables.ts';

/** Applied once each, in this order. What has been committed here is never changed: a later entry mends it. */
export const MIGRATIONS: readonly Migration[] = [
  ACCOUNT_TABLES,
  GROUP_TABLES,
  REPORT_TABLES,
  OWNER_TABLES,
  MEMBERSHIP_ORIGIN,
  EXPORT_TABLES,
  FILE_TABLES,
  DASHBOARD_TABLES,
  CATALOGUE_TABLES,
  SKILL_TABLES,
  CONNECTOR_TABLES,
  MODEL_TABLES,
  THREAD_TABLES,
  SERVICE_TABLES,
];
