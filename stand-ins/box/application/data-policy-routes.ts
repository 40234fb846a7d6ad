import {
  dataPolicyPatchSchema,
  dataPolicyViewSchema,
  exportEventListViewSchema,
  exportEventQuerySchema,
} from '../../../src/contract/data-policy.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { changeDataPolicy, readDataPolicy } from './data-policy.ts';
import { readExports } from './export-journal.ts';

export function dataPolicyRoutes({ database, routes }: BoxParts): Routes {
  const policy = `/${WIRE_VERSION}/admin/data-policy`;
  return {
    [`GET ${policy}`]: routes.forAdministrators({ answer: dataPolicyViewSchema }, () => readDataPolicy(database)),
    [`PATCH ${policy}`]: routes.forAdministrators(
      { body: dataPolicyPatchSchema, answer: dataPolicyViewSchema },
      ({ body }) => changeDataPolicy(database, body),
    ),
    [`GET /${WIRE_VERSION}/admin/export-events`]: routes.forAdministrators(
      { query: exportEventQuerySchema, answer: exportEventListViewSchema },
      ({ query }) => ({ items: readExports(database, query.limit) }),
    ),
  };
}
