/*
 * Turns the draft of a connector's form into what the server is sent. A new connector gets a full
 * body; an existing one gets a patch with just the parts that differ from the record the editing
 * began from. An empty patch therefore means that nothing has changed. A change of scope stays out
 * of the patch and is worked out by itself, while the body of a new connector carries its scope
 * along. Access data that the chosen way in doesn't use is left out or, if the server has it,
 * taken away.
 */
import type {
  ConnectorConfig,
  ConnectorCreate,
  ConnectorOAuthInput,
  ConnectorUpdate,
} from '../../../contract/connectors.ts';
import { scopeOptionOf, scopeRefOf } from '../../organisation/record-scope.ts';
import { sameAccess } from '../../wording/access-schemes.ts';
import type { ConnectorRecord } from '../connector-records.ts';
import {
  type ConnectorDraft,
  draftFromRecord,
  oauthOnScreen,
  personalAccessOfDraft,
  splitHeaders,
} from './connector-draft.ts';

/**
 * Blank text becomes null, which in a patch clears the value: ` CRM ` gives `CRM`, a lone blank
 * gives null.
 */
const filled = (text: string) => text.trim() || null;

function configBody({ url, headerNames, timeoutMs: typedTimeout }: ConnectorDraft): ConnectorConfig {
  const names = splitHeaders(headerNames);
  // An empty text turns into 0 and words into NaN; both fail the check below, as do fractions and
  // negative numbers, and the timeout is then left out. `1e3` passes as 1000.
  const timeoutMs = Number(typedTimeout);
  return {
    url: url.trim(),
    ...(names.length > 0 && { headerNames: names }),
    ...(Number.isInteger(timeoutMs) && timeoutMs > 0 && { timeoutMs }),
  };
}

export function connectorCreateBody(draft: ConnectorDraft): ConnectorCreate {
  const { name, slug, description, authMode, secret, enabled, scopeOption } = draft;
  // Texts typed for a sign-in that is no longer on screen still stand in the draft, so visibility
  // is asked before they are used.
  const oauth = oauthOnScreen(draft) ? oauthBody(draft) : {};
  const personalAccess = personalAccessOfDraft(draft);
  return {
    ...{ name: name.trim(), slug: slug.trim(), description: filled(description) },
    ...{ transport: 'http', config: configBody(draft), authMode },
    // As it was typed: blanks at its ends may belong to it.
    ...(authMode === 'shared' && secret.trim() !== '' && { secret }),
    ...(Object.keys(oauth).length > 0 && { oauth }),
    ...(personalAccess && { personalAccess }),
    ...{ enabled, scope: scopeRefOf(scopeOption) },
  };
}

function oauthBody(draft: ConnectorDraft): ConnectorOAuthInput {
  const clientSecret = filled(draft.oauthClientSecret);
  // A new connector has nothing to clear, so empty texts are dropped here rather than sent as
  // null.
  const given = Object.entries(oauthTexts(draft)).filter(([, text]) => text !== null);
  return { ...Object.fromEntries(given), ...(clientSecret !== null && { clientSecret }) };
}

const oauthTexts = (draft: ConnectorDraft) => ({
  clientId: filled(draft.oauthClientId),
  scope: filled(draft.oauthScope),
  authorizationEndpoint: filled(draft.oauthAuthorizationEndpoint),
  tokenEndpoint: filled(draft.oauthTokenEndpoint),
});

/** Only what differs from the record that the editing began from; `latest`: what others have made of it since. */
export function connectorUpdateBody(
  draft: ConnectorDraft,
  record: ConnectorRecord,
  latest: ConnectorRecord = record,
): ConnectorUpdate {
  const [name, slug, description] = [draft.name.trim(), draft.slug.trim(), filled(draft.description)];
  const { authMode, enabled, secret, secretCleared } = draft;
  // A typed key counts in the shared mode, or under personal sign-in while the server still holds
  // a shared key. That is asked of `latest`, since somebody may have removed or added the key
  // meanwhile.
  const keyTyped = (authMode === 'shared' || latest.secretPresent) && secret.trim() !== '';
  const oauth = oauthUpdate(draft, record);
  const personalAccess = personalAccessOfDraft(draft);
  // Each part is spread in only when its condition holds, so an untouched form gives `{}`.
  // Clearing the key outranks a typed one. Whether the config is sent depends on `record`; what it
  // then contains also depends on `latest`.
  return {
    ...(name !== record.name && { name }),
    ...(slug !== record.slug && { slug }),
    ...(description !== record.description && { description }),
    ...(!sameConfig(configBody(draft), record) && { config: configBody(withOthersConfig(draft, record, latest)) }),
    ...(authMode !== record.authMode && { authMode }),
    ...(enabled !== record.enabled && { enabled }),
    ...(secretCleared ? { secret: null } : keyTyped && { secret }),
    ...(oauth !== undefined && { oauth }),
    ...(!sameAccess(personalAccess, record.personalAccess) && { personalAccess }),
  };
}

/** The server takes the three only together: those that the person hasn't touched stay as others have left them. */
function withOthersConfig(draft: ConnectorDraft, record: ConnectorRecord, latest: ConnectorRecord): ConnectorDraft {
  const [before, now] = [draftFromRecord(record), draftFromRecord(latest)];
  // Texts are compared as the form shows them. With 1000 at the start, 9000 in the draft and a new
  // address in `latest`, the timeout is the draft's and the address the newer one. A text typed
  // back to its old form counts as untouched.
  const pick = (key: 'url' | 'headerNames' | 'timeoutMs') => (draft[key] === before[key] ? now : draft)[key];
  return { ...draft, url: pick('url'), headerNames: pick('headerNames'), timeoutMs: pick('timeoutMs') };
}

/**
 * The names are joined in order, so `B, A` differs from `A, B`. A timeout left out of the body
 * equals the record's null.
 */
const sameConfig = ({ url, headerNames = [], timeoutMs }: ConnectorConfig, record: ConnectorRecord) =>
  url === record.url && headerNames.join() === record.headerNames.join() && (timeoutMs ?? null) === record.timeoutMs;

/** Null takes all of it away. */
function oauthUpdate(draft: ConnectorDraft, record: ConnectorRecord): ConnectorOAuthInput | null | undefined {
  // The keys must be the same as in `oauthTexts`, because the comparison below looks each text up
  // here by its key.
  const known = {
    clientId: record.oauthClientId,
    scope: record.oauthScope,
    authorizationEndpoint: record.oauthAuthorizationEndpoint,
    tokenEndpoint: record.oauthTokenEndpoint,
  };
  // Null is sent only if the record has something to take away. Undefined says that there is
  // nothing to send, and the caller tells the two apart.
  if (!oauthOnScreen(draft)) {
    const declared = record.oauthClientSecretPresent || Object.values(known).some((value) => value !== null);
    return declared ? null : undefined;
  }
  const clientSecret = filled(draft.oauthClientSecret);
  // An emptied field is null here and so differs from a saved value: a scope of `all` made blank
  // is sent as `scope: null`. The record only tells whether a client secret is present, so any
  // typed one counts as a change.
  const changed = Object.entries(oauthTexts(draft)).filter(([key, text]) => text !== known[key as keyof typeof known]);
  const update: ConnectorOAuthInput = {
    ...Object.fromEntries(changed),
    ...(draft.oauthClientSecretCleared ? { clientSecret: null } : clientSecret !== null && { clientSecret }),
  };
  return Object.keys(update).length > 0 ? update : undefined;
}

/** A change of scope is a request of its own. */
export const scopeMoveOf = ({ scopeOption }: ConnectorDraft, record: ConnectorRecord) =>
  scopeOptionOf(record.scope) === scopeOption ? null : scopeRefOf(scopeOption);
