/*
 * Turns a refusal code into a refusal with its HTTP status, so callers name only the code.
 */
import type { ArtifactRefusal, ArtifactRefusalCode } from '../../../src/contract/artifacts.ts';
import { refuse } from '../checked-routes.ts';

/**
 * Typed by the code union, so a code added there fails to compile until it has a status.
 */
const STATUS: Readonly<Record<ArtifactRefusalCode, number>> = {
  invalid_request: 400,
  invalid_spec: 422,
  parent_not_found: 409,
  not_found: 404,
  payload_too_large: 413,
  busy: 429,
  rows_not_allowed: 403,
  records_unavailable: 409,
  no_records_behind_point: 422,
  too_many_records: 422,
  forbidden_by_admin: 403,
};

export const refuseDashboard = (code: ArtifactRefusalCode, errors?: Readonly<ArtifactRefusal['errors']>) =>
  refuse(STATUS[code], code, errors && { errors });
