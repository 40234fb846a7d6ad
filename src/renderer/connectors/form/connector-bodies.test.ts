/*
 * Checks the request bodies made from a connector's form: the patch for an existing connector, the
 * separate change of scope and the body for a new one. Drafts are built from records or from the
 * empty draft, with the tested changes spread over them. The bodies are compared whole, so a
 * superfluous key fails as well, and the tables also run each body through the contract's schema.
 */
import { expect, test } from 'vitest';
import { connectorCreateSchema, connectorUpdateSchema } from '../../../contract/connectors.ts';
import { accessOf, schemeTemplate } from '../../wording/access-schemes.ts';
import { readConnectorRecords } from '../connector-records.ts';
import { connectorCreateBody, connectorUpdateBody, scopeMoveOf } from './connector-bodies.ts';
import { type ConnectorChanges, draftFromRecord, emptyConnectorDraft } from './connector-draft.ts';

const [HEADERS, BEARER] = [schemeTemplate('headers'), schemeTemplate('bearer')];

/**
 * Records pass through the real reader, so the comparisons start from what the app itself would
 * hold. `more` is spread last and can replace a whole part, such as `config`.
 */
const recordOf = (more: object) =>
  readConnectorRecords({
    connectors: [
      {
        ...{ id: 'crm', name: 'CRM', slug: 'crm', description: 'Сделки', scope: { kind: 'group', groupId: 'sales' } },
        ...{ config: { url: 'https://crm.example', headerNames: ['A', 'B'], timeoutMs: 1000 }, ...more },
      },
    ],
  })[0]!;

const SHARED = recordOf({ secret: { present: true, hint: 'xyz' } });
const WITH_FIELDS = recordOf({ authMode: 'per_user', personalAccess: accessOf('headers', HEADERS) });
const WITH_OAUTH = recordOf({ authMode: 'per_user', oauth: { clientId: 'id', scope: 'all' } });

// The blanks case differs in typing alone: `A,B` splits into the same names, ` CRM ` is trimmed
// and `1e3` is the number 1000. Opening the key for replacement without typing one sends nothing
// either. A typed key keeps its blanks and its `$&`, whereas the client secret ` s ` is sent as
// `s`.
test.each<[string, typeof SHARED, ConnectorChanges, object]>([
  ['nothing', SHARED, {}, {}],
  ['blanks', SHARED, { headerNames: 'A,B', name: ' CRM ', timeoutMs: '1e3', secretReplacing: true }, {}],
  ['no description', SHARED, { description: ' ' }, { description: null }],
  [
    'the order of headers',
    SHARED,
    { headerNames: 'B, A' },
    { config: { url: 'https://crm.example', headerNames: ['B', 'A'], timeoutMs: 1000 } },
  ],
  ['a new key', SHARED, { secretReplacing: true, secret: ' $& ' }, { secret: ' $& ' }],
  ['no key', SHARED, { secretCleared: true }, { secret: null }],
  ['one key for all', WITH_FIELDS, { authMode: 'shared' }, { authMode: 'shared', personalAccess: null }],
  [
    'a sign-in’s scope',
    WITH_OAUTH,
    { oauthScope: '', oauthClientSecret: ' s ' },
    { oauth: { scope: null, clientSecret: 's' } },
  ],
  [
    'tokens in place of a sign-in',
    WITH_OAUTH,
    { scheme: 'bearer', schemeFields: BEARER },
    { oauth: null, personalAccess: accessOf('bearer', BEARER) },
  ],
])('only what has changed is sent: %s', (_, record, change, patch) => {
  const body = connectorUpdateBody({ ...draftFromRecord(record), ...change }, record);
  expect(body).toEqual(patch);
  expect(connectorUpdateSchema.safeParse(body).success).toBe(true);
});

test('a new timeout doesn’t take back the address that somebody else has changed meanwhile', () => {
  // The draft began from `SHARED`, with the old address and 1000. Only the timeout was touched, so
  // 9000 comes from the draft and the address from the latest record.
  const latest = recordOf({ config: { url: 'https://new.example', headerNames: ['A', 'B'], timeoutMs: 1000 } });
  expect(connectorUpdateBody({ ...draftFromRecord(SHARED), timeoutMs: '9000' }, SHARED, latest)).toEqual({
    config: { url: 'https://new.example', headerNames: ['A', 'B'], timeoutMs: 9000 },
  });
});

test('a change of scope is a request of its own', () => {
  const draft = draftFromRecord(SHARED);
  expect(scopeMoveOf(draft, SHARED)).toBeNull();
  expect(scopeMoveOf({ ...draft, scopeOption: 'box' }, SHARED)).toEqual({ kind: 'box' });
  expect(scopeMoveOf({ ...draft, scopeOption: 'hr' }, SHARED)).toEqual({ kind: 'group', groupId: 'hr' });
});

/**
 * Both a shared key and a client id are filled in on purpose. Each row must drop what its way in
 * doesn't use: the first drops the client id, the second the key, the third both.
 */
const NEW = { name: ' CRM ', slug: 'crm', url: ' https://crm.example ', secret: ' key ', oauthClientId: 'id' };
const BASE = { name: 'CRM', slug: 'crm', description: null, transport: 'http', enabled: true, scope: { kind: 'box' } };

test.each<[ConnectorChanges, object]>([
  [{}, { authMode: 'shared', secret: ' key ' }],
  [{ authMode: 'per_user' }, { authMode: 'per_user', oauth: { clientId: 'id' } }],
  [
    { authMode: 'per_user', scheme: 'headers', schemeFields: HEADERS },
    { authMode: 'per_user', personalAccess: accessOf('headers', HEADERS) },
  ],
])('a new connector with %j takes with it only what its way in needs', (change, more) => {
  const body = connectorCreateBody({ ...emptyConnectorDraft(), ...NEW, ...change });
  expect(body).toEqual({ ...BASE, config: { url: 'https://crm.example' }, ...more });
  expect(connectorCreateSchema.safeParse(body).success).toBe(true);
});
