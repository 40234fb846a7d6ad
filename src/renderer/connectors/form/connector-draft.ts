/*
 * Defines what a connector's form holds while it is edited and how that is made from a saved
 * record. Changes are a partial set, a draft is the same set with every key filled in, and
 * spreading the one over the other gives the current state of the form. Numbers and lists are kept
 * as typed text, and it is the builders of the request bodies that read them back. The helpers at
 * the end decide which of the access data counts under the chosen mode and scheme.
 */
import { z } from 'zod';
import { connectorAuthModes } from '../../../contract/connector-states.ts';
import type { PersonalAccess } from '../../../contract/personal-access.ts';
import { BOX_SCOPE_OPTION, scopeOptionOf } from '../../organisation/record-scope.ts';
import {
  type AccessScheme,
  accessOf,
  FIELD_TARGETS,
  SCHEME_KINDS,
  schemeFromAccess,
} from '../../wording/access-schemes.ts';
import type { ConnectorRecord } from '../connector-records.ts';

/**
 * A key may be missing but not present as undefined. Otherwise spreading the changes over a draft
 * could wipe out a value that the form needs.
 */
const text = z.string().exactOptional();
const flag = z.boolean().exactOptional();

const schemeField = z.object({
  ...{ id: z.string(), label: z.string(), secret: z.boolean(), hint: z.string(), name: z.string() },
  target: z.enum(FIELD_TARGETS),
});

export const connectorChangesSchema = z.object({
  ...{ name: text, slug: text, description: text, url: text },
  /** Joined by commas. */
  headerNames: text,
  timeoutMs: text,
  authMode: z.enum(connectorAuthModes).exactOptional(),
  /** The key that all share. */
  ...{ secret: text, secretCleared: flag, secretReplacing: flag },
  ...{ oauthClientSecret: text, oauthClientSecretCleared: flag, oauthClientSecretReplacing: flag },
  ...{ oauthClientId: text, oauthScope: text, oauthAuthorizationEndpoint: text, oauthTokenEndpoint: text },
  enabled: flag,
  scopeOption: text,
  scheme: z.enum(Object.keys(SCHEME_KINDS) as AccessScheme[]).exactOptional(),
  schemeFields: z.array(schemeField).readonly().exactOptional(),
});

/** What somebody has changed in the form of a connector. */
export type ConnectorChanges = Readonly<z.infer<typeof connectorChangesSchema>>;

/** A connector as its form shows it: texts as they are typed, and no secret that the server has. */
export type ConnectorDraft = Required<ConnectorChanges>;

/**
 * Gives a fresh object at each call. The scheme is already `oauth`, but its fields stay out of
 * play until the mode becomes `per_user`.
 */
export const emptyConnectorDraft = (): ConnectorDraft => ({
  ...{ name: '', slug: '', description: '', url: '', headerNames: '', timeoutMs: '', authMode: 'shared' },
  ...{ secret: '', secretCleared: false, secretReplacing: false },
  ...{ oauthClientSecret: '', oauthClientSecretCleared: false, oauthClientSecretReplacing: false },
  ...{ oauthClientId: '', oauthScope: '', oauthAuthorizationEndpoint: '', oauthTokenEndpoint: '' },
  ...{ enabled: true, scopeOption: BOX_SCOPE_OPTION, scheme: 'oauth', schemeFields: [] },
});

export function draftFromRecord(record: ConnectorRecord): ConnectorDraft {
  const { name, slug, url, authMode, enabled } = record;
  const { scheme, fields } = schemeFromAccess(record.personalAccess);
  // Starting from the empty draft leaves the secrets blank and their flags off; the record brings
  // only the rest. Null becomes empty text, a timeout of 1000 becomes `1000`, and the headers A
  // and B become `A, B`, which `splitHeaders` reads back as the same two names.
  return {
    ...emptyConnectorDraft(),
    ...{ name, slug, url, authMode, enabled, scheme, schemeFields: fields },
    description: record.description ?? '',
    headerNames: record.headerNames.join(', '),
    timeoutMs: record.timeoutMs === null ? '' : String(record.timeoutMs),
    oauthClientId: record.oauthClientId ?? '',
    oauthScope: record.oauthScope ?? '',
    oauthAuthorizationEndpoint: record.oauthAuthorizationEndpoint ?? '',
    oauthTokenEndpoint: record.oauthTokenEndpoint ?? '',
    scopeOption: scopeOptionOf(record.scope),
  };
}

/**
 * Empty pieces are dropped: `A, ,B` gives A and B, and an empty text gives an empty list rather
 * than one empty name.
 */
export const splitHeaders = (names: string) =>
  names
    .split(',')
    .map((name) => name.trim())
    .filter((name) => name !== '');

/** What is typed about the sign-in at the service counts only while it can be seen. */
export const oauthOnScreen = ({ authMode, scheme }: ConnectorDraft) => authMode === 'per_user' && scheme === 'oauth';

/**
 * Null for a shared key, whatever fields the draft still holds; they stay there and count again if
 * the person goes back to personal sign-in.
 */
export const personalAccessOfDraft = ({ authMode, scheme, schemeFields }: ConnectorDraft): PersonalAccess | null =>
  authMode === 'per_user' ? accessOf(scheme, schemeFields) : null;
