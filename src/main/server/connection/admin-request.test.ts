/*
 * Checks how adminRequest builds method and path, which requests it refuses, and which body and
 * time limit it chooses. The function is pure, so each case compares its result or its error
 * directly, with no server involved.
 */
import { expect, test } from 'vitest';
import type { AdminRequest } from '../../../shared/server-requests.ts';
import { adminRequest } from './admin-request.ts';

// The cases cover escaping inside a segment, a param that the template doesn't use, a caller's
// query that replaces the fixed limit, and a fixed query that survives an identifier with its own
// question mark.
test.each<[AdminRequest, string]>([
  [
    { operation: 'groupMemberRemove', params: { id: 'g 1', userId: 'u/2', grantId: 'unused' } },
    'DELETE /v1/admin/groups/g%201/members/u%2F2',
  ],
  [{ operation: 'usersList', query: { limit: '50' } }, 'GET /api/auth/admin/list-users?limit=50'],
  [
    { operation: 'skillFolderDeleteWithSkills', params: { id: 'f?x=1' } },
    'DELETE /v1/admin/skill-folders/f%3Fx%3D1?withSkills=true',
  ],
  [{ operation: 'modelsList' }, 'GET /v1/admin/models'],
])('%j', (request, line) => {
  const { method, path } = adminRequest(request);
  expect(`${method} ${path}`).toBe(line);
});

// 'toString' exists on every plain object, so it shows that only the table's own keys count. The
// '..' case is refused because it would climb to the parent path.
test.each<[AdminRequest, string]>([
  [{ operation: 'toString' }, 'Unknown admin operation: toString'],
  [{ operation: 'connectorDelete', params: { id: 'c' } }, 'Unknown admin operation: connectorDelete'],
  [{ operation: 'groupUpdate', params: { id: '' } }, 'Admin operation is missing the id parameter'],
  [{ operation: 'groupDelete', params: { id: '..' } }, 'Refusing ".." as a path segment'],
])('refuses %j', (request, message) => {
  expect(() => adminRequest(request)).toThrow(message);
});

test('bytes go alone; skills may take their time, and an operation that asks an outside service has a minute', () => {
  const bytes = new Uint8Array([1]);
  // The body given beside the bytes must not show up: the bytes take its place.
  expect(adminRequest({ operation: 'skillArchiveUpload', body: { a: 1 }, bytes })).toMatchObject({
    body: bytes,
    headers: { 'content-type': 'application/zip' },
    timeoutMs: 120_000,
  });
  expect(adminRequest({ operation: 'skillUpload', body: { a: 1 } })).toMatchObject({ timeoutMs: 120_000 });
  expect(adminRequest({ operation: 'connectorCreate', body: { a: 1 } })).toMatchObject({
    json: { a: 1 },
    timeoutMs: 60_000,
  });
  expect(adminRequest({ operation: 'connectorsList' })).toMatchObject({ timeoutMs: 15_000 });
});
