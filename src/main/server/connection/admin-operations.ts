/*
 * Turns the name of an administration operation into the request to send for it. One table maps
 * each name to an HTTP method and a path template; adminRequest looks the name up, fills the
 * placeholders from params, merges the query, then picks the body and the time limit. Nothing is
 * sent here and no state is kept: the caller gets a BoxRequest, or an error when the name is not
 * in the table or an identifier is missing or empty.
 */
import { pathSegment, REQUEST_TIMEOUT_MS, UPSTREAM_CALL_TIMEOUT_MS } from '../../../contract/box-requests.ts';
import type { AdminRequest } from '../../../shared/server-requests.ts';
import type { BoxRequest } from '../box-fetch.ts';

/**
 * Two minutes, applied whenever bytes are given; that test comes before the one for probing
 * operations.
 */
const UPLOAD_TIMEOUT_MS = 120_000;

/** Everything that the administration screens can ask of the server. */
const ADMIN_OPERATIONS = {
  usersList: 'GET /api/auth/admin/list-users?limit=200',
  userCreate: 'POST /api/auth/admin/create-user',
  userSetRole: 'POST /api/auth/admin/set-role',
  userSetPassword: 'POST /api/auth/admin/set-user-password',
  userBan: 'POST /api/auth/admin/ban-user',
  userUnban: 'POST /api/auth/admin/unban-user',
  userAccess: 'GET /v1/admin/users/{userId}/access',

  groupsList: 'GET /v1/admin/groups',
  groupCreate: 'POST /v1/admin/groups',
  groupUpdate: 'PATCH /v1/admin/groups/{id}',
  groupDelete: 'DELETE /v1/admin/groups/{id}',
  groupMembers: 'GET /v1/admin/groups/{id}/members',
  groupMemberSet: 'PUT /v1/admin/groups/{id}/members',
  groupMemberRemove: 'DELETE /v1/admin/groups/{id}/members/{userId}',

  dataPolicyGet: 'GET /v1/admin/data-policy',
  dataPolicyUpdate: 'PATCH /v1/admin/data-policy',
  exportEventsList: 'GET /v1/admin/export-events',

  connectorsList: 'GET /v1/admin/connectors',
  connectorCreate: 'POST /v1/admin/connectors',
  connectorUpdate: 'PATCH /v1/admin/connectors/{id}',
  connectorMove: 'PUT /v1/admin/connectors/{id}/scope',
  connectorGrants: 'GET /v1/admin/connectors/{id}/grants',
  connectorGrantCreate: 'POST /v1/admin/connectors/{id}/grants',
  connectorGrantDelete: 'DELETE /v1/admin/connectors/{id}/grants/{grantId}',
  connectorProbe: 'POST /v1/admin/connectors/{id}/probe',
  connectorImpact: 'POST /v1/admin/connectors/{id}/impact',
  connectorPersonalCheck: 'POST /v1/admin/connectors/personal-check',
  connectorTools: 'GET /v1/admin/connectors/{id}/tools',
  connectorToolPatch: 'PATCH /v1/admin/connectors/{id}/tools/{toolId}',
  connectorToolDecisionPut: 'PUT /v1/connectors/{id}/tool-decisions',
  connectorToolsConfirmGroups: 'POST /v1/admin/connectors/{id}/tools/confirm-groups',

  providersList: 'GET /v1/admin/providers',
  modelsList: 'GET /v1/admin/models',
  modelCreate: 'POST /v1/admin/models',
  modelUpdate: 'PATCH /v1/admin/models/{id}',
  modelDelete: 'DELETE /v1/admin/models/{id}',
  modelMove: 'PUT /v1/admin/models/{id}/scope',
  modelGrants: 'GET /v1/admin/models/{id}/grants',
  modelGrantCreate: 'POST /v1/admin/models/{id}/grants',
  modelGrantDelete: 'DELETE /v1/admin/models/{id}/grants/{grantId}',

  skillsList: 'GET /v1/admin/skills',
  skillUpload: 'POST /v1/admin/skills',
  skillArchiveUpload: 'POST /v1/admin/skills/archive',
  skillUpdate: 'PATCH /v1/admin/skills/{id}',
  skillDelete: 'DELETE /v1/admin/skills/{id}',
  skillMove: 'PUT /v1/admin/skills/{id}/scope',
  skillGrants: 'GET /v1/admin/skills/{id}/grants',
  skillGrantCreate: 'POST /v1/admin/skills/{id}/grants',
  skillGrantDelete: 'DELETE /v1/admin/skills/{id}/grants/{grantId}',

  skillFoldersList: 'GET /v1/admin/skill-folders',
  skillFolderCreate: 'POST /v1/admin/skill-folders',
  skillFolderUpdate: 'PATCH /v1/admin/skill-folders/{id}',
  skillFolderMoveRadius: 'GET /v1/admin/skill-folders/{id}/scope',
  skillFolderMove: 'PUT /v1/admin/skill-folders/{id}/scope',
  skillFolderDelete: 'DELETE /v1/admin/skill-folders/{id}',
  skillFolderDeleteWithSkills: 'DELETE /v1/admin/skill-folders/{id}?withSkills=true',

  presetsList: 'GET /v1/admin/presets',
  presetCreate: 'POST /v1/admin/presets',
  presetUpdate: 'PATCH /v1/admin/presets/{id}',
  presetDelete: 'DELETE /v1/admin/presets/{id}',
  presetsOrder: 'PUT /v1/admin/presets/order',
} as const;

/**
 * Taken from the keys of the table, so a new entry there also becomes a name that
 * PROBING_OPERATIONS accepts.
 */
export type AdminOperation = keyof typeof ADMIN_OPERATIONS;

/** During these the server itself calls an outside service before it answers. */
const PROBING_OPERATIONS: ReadonlySet<AdminOperation> = new Set([
  'connectorCreate',
  'connectorUpdate',
  'connectorProbe',
  'connectorPersonalCheck',
]);

/** The request behind an operation; an unknown name or a missing identifier is a fault of the caller. */
export function adminRequest({ operation, params = {}, query = {}, body, bytes }: AdminRequest): BoxRequest {
  // Besides refusing unknown names, this narrows operation to a key of the table, which the lookup
  // below needs.
  if (!isAdminOperation(operation)) throw new Error(`Unknown admin operation: ${operation}`);
  // Each entry holds exactly one space, between method and template; a second one would cut the
  // template short.
  const [method = '', template = ''] = ADMIN_OPERATIONS[operation].split(' ');
  // Placeholders are filled before the split, so a question mark inside an identifier must already
  // be escaped: 'f?x=1' becomes f%3Fx%3D1, and only the template's own '?withSkills=true' is cut
  // off as the fixed query. Params that the template doesn't name are ignored.
  const [path = '', fixedQuery] = template
    .replace(/\{(\w+)\}/g, (_, key: string) => pathSegment(identifier(params, key)))
    .split('?');
  // A template without a question mark leaves fixedQuery undefined, which gives an empty set of
  // parameters.
  const search = new URLSearchParams(fixedQuery);
  // Setting replaces a fixed value instead of adding a second one: usersList with a limit of 50
  // asks for ?limit=50, not for 200 and 50 together.
  for (const [name, value] of Object.entries(query)) search.set(name, value);
  // Bytes win over body: when both are given, body is dropped. An empty byte array still counts as
  // given, because an object is truthy.
  return {
    method,
    path: search.size > 0 ? `${path}?${search}` : path,
    ...(bytes ? { headers: { 'content-type': 'application/zip' }, body: bytes } : { json: body }),
    timeoutMs: bytes
      ? UPLOAD_TIMEOUT_MS
      : PROBING_OPERATIONS.has(operation)
        ? UPSTREAM_CALL_TIMEOUT_MS
        : REQUEST_TIMEOUT_MS,
  };
}

function isAdminOperation(name: string): name is AdminOperation {
  // Inherited names must not pass: with the in operator 'toString' would be found, and the split
  // would then be called on a function.
  return Object.hasOwn(ADMIN_OPERATIONS, name);
}

function identifier(params: Readonly<Record<string, string>>, key: string): string {
  const value = params[key];
  // An empty string counts as missing too, since it would leave an empty segment in the path, as
  // in /v1/admin/groups//members.
  if (!value) throw new Error(`Admin operation is missing the ${key} parameter`);
  return value;
}
