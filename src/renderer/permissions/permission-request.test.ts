/*
 * Engine events go through parsePermissionRequest, and the tests check which fields come out. They
 * cover which source wins when several could fill a field, how unknown or malformed labels become
 * null, and when the whole event is turned down. A malformed part costs just that part, while a
 * missing id, session or permission gives null.
 */
import { expect, test } from 'vitest';
import { parsePermissionRequest } from './permission-request.ts';

/**
 * `more` is spread into the properties, not the event, so it can replace the id or add a session
 * of its own.
 */
const ask = (permission: unknown, metadata: unknown = {}, more: object = {}) =>
  parsePermissionRequest({
    type: 'permission.asked',
    sessionID: 'chat',
    directory: '/chat',
    properties: { id: 'per_1', permission, metadata, ...more },
  });

test('a request tells what it is about, where that really leads, and which call waits', () => {
  const metadata = {
    filePath: 'a.txt',
    title: 'A file',
    resolvedPath: '/real/a.txt',
    resolvedArea: 'elsewhere',
    resolvedGuards: ['launch-point'],
    resolvedDeed: 'replace',
  };
  // The whole object is compared, so a field added to the parser has to be added here too. The
  // path comes before the title as the detail, and the '*' pattern is dropped.
  expect(ask('edit', metadata, { tool: { callID: 'call_1' }, patterns: ['*'] })).toEqual({
    id: 'per_1',
    sessionID: 'chat',
    kind: 'edit',
    detail: 'a.txt',
    path: 'a.txt',
    folder: '/chat',
    resolvedPath: '/real/a.txt',
    resolvedFolder: null,
    area: 'elsewhere',
    guards: new Set(['launch-point']),
    deed: 'replace',
    url: null,
    reach: null,
    callID: 'call_1',
  });
  // The number among the patterns is passed over for the first text, and the session in the
  // properties wins over the event's 'chat'.
  expect(ask('doom_loop', null, { patterns: [7, 'read'], sessionID: 'subtask' })).toMatchObject({
    detail: 'read',
    sessionID: 'subtask',
    guards: null,
  });
});

test.each([
  ['edit', { resolvedArea: 'moon', resolvedGuards: ['launch-point', 'other'] }, { area: null, guards: null }],
  ['edit', { resolvedGuards: [] }, { guards: new Set() }],
  ['edit', { resolvedDeed: 'read' }, { deed: null }],
  ['external_directory', { resolvedDeed: 'read' }, { deed: 'read' }],
  ['doom_loop', { repeatedCall: { tool: 'read', input: {} } }, { repeatedCall: { tool: 'read', input: {} } }],
  ['doom_loop', { connectorCall: { name: 'crm-find', arguments: {} } }, { connectorCall: { name: 'crm-find' } }],
  ['orvanta_crm-find', { connectorCall: { name: 'crm-find', arguments: {} } }, { connectorCall: { name: 'crm-find' } }],
  ['library_file', { fileId: 'fil_1', name: 'a.pdf' }, { libraryFile: { fileId: 'fil_1', name: 'a.pdf' } }],
  ['local_file_upload', { name: 'a', localPath: '/a', sizeBytes: 0 }, { localUpload: { sizeBytes: 0 } }],
  // What the request itself says of the site doesn't count.
  [
    'browser_site',
    { url: 'https://shop.example@evil.example/', host: 'shop.example', site: 'https://shop.example', allowed: true },
    { agentSite: { host: 'evil.example', site: null, allowed: false } },
  ],
  [
    'browser_site',
    { url: 'https://shop.example/', allowed: true, input: true },
    { agentSite: { site: 'https://shop.example', allowed: true, input: true } },
  ],
  ['browser_site', { url: 'about:blank' }, { agentSite: { host: null, allowed: false } }],
])('%s with %j', (kind, metadata, expected) => {
  expect(ask(kind, metadata)).toMatchObject(expected);
});

test.each([
  ['orvanta_call_tool', { connectorCall: { name: 'crm-find', arguments: [] } }],
  ['local_file_upload', { name: 'a', localPath: '/a', sizeBytes: 1.5 }],
  ['library_file', { fileId: 'fil_1' }],
])('%s with %j is asked all the same, without the part that makes no sense', (kind, metadata) => {
  // An 'edit' request with the same metadata never carries a connector call, upload or library
  // file, so being equal to it in all but kind proves that the part was left out.
  expect(ask(kind, metadata)).toEqual({ ...ask('edit', metadata), kind });
});

test('what names no request, session or permission is none', () => {
  expect(ask('edit', {}, { id: 7 })).toBeNull();
  expect(ask(undefined)).toBeNull();
  // Written out in full because the helper always supplies a session; here neither the event nor
  // the properties have one.
  expect(
    parsePermissionRequest({
      type: 'permission.asked',
      sessionID: null,
      directory: null,
      properties: { id: 'per_1', permission: 'edit' },
    }),
  ).toBeNull();
});
