import { asJsonObject } from '../../../contract/json-object.ts';
import { type AdminResult, callAdmin, notSent } from '../../organisation/call-admin.ts';
import { isOvertaken, readAnew, same } from '../../organisation/overtaking.ts';
import { type ConnectorRecord, readConnectorRecord, readConnectorRecords } from '../connector-records.ts';
import { connectorUpdateBody } from './connector-bodies.ts';
import { type ConnectorChanges, type ConnectorDraft, draftFromRecord, splitHeaders } from './connector-draft.ts';
import { CHOICE_LABELS, SECRET_LABELS, TEXT_LABELS } from './field-labels.ts';

export interface ConnectorEdit {
  readonly draft: ConnectorDraft;
  /** The record as it was when the editing began. */
  readonly base: ConnectorRecord;
  /** What may be overwritten: the record as its author last saw it at the server. */
  readonly seen: ConnectorRecord;
  /** The same of fields that were changed before that. */
  readonly began?: ConnectorChanges | undefined;
}

/** Somebody else has changed the same fields. */
export interface Overtaken {
  readonly stored: ConnectorRecord;
  /** Each by its name in the form, with what stands there now if that is a text. */
  readonly fields: readonly string[];
}

export interface SaveOutcome {
  readonly result: AdminResult;
  readonly overtaken?: Overtaken;
  /** The record as the server keeps it now. */
  readonly saved?: ConnectorRecord;
}

const OVERTAKEN = notSent('Коннектор уже изменил кто-то другой');

/** Sends what has changed, unless that would undo what somebody else has saved meanwhile. */
export async function saveConnector(edit: ConnectorEdit, isSecondTry = false): Promise<SaveOutcome> {
  const { draft, base } = edit;
  const listed = await readAnew('connectorsList', readRecords);
  if (!listed.ok) return { result: notSent(listed.reason) };
  const stored = listed.value.find(({ id }) => id === base.id) ?? base;
  const fields = overtakenFields(edit, stored);
  if (fields.length > 0) return { result: OVERTAKEN, overtaken: { stored, fields } };

  const body = connectorUpdateBody(draft, base, stored);
  if (Object.keys(body).length === 0) return { result: { ok: true, value: null, status: 204 }, saved: stored };
  const result = await callAdmin('connectorUpdate', { params: { id: base.id }, body });
  // Others have changed it while the server tried the service: what they have done can be read now.
  const isLate = !result.ok && result.code === 'conflict' && !isSecondTry;
  if (isLate) return saveConnector(edit, true);
  return result.ok ? { result, saved: readConnectorRecord(asJsonObject(result.value)) ?? stored } : { result };
}

/** Null for what is no list: nothing may be told from it. */
const readRecords = (body: unknown) =>
  Array.isArray(asJsonObject(body).connectors) ? readConnectorRecords(body) : null;

function overtakenFields({ draft, base, seen, began }: ConnectorEdit, stored: ConnectorRecord): readonly string[] {
  const before = draftFromRecord(base);
  const known = { ...draftFromRecord(seen), ...began };
  const now = draftFromRecord(stored);
  const isLost = (key: keyof ConnectorDraft) => {
    const own = withoutBlanks(draft[key]);
    return (
      !same(own, withoutBlanks(before[key])) && isOvertaken(withoutBlanks(now[key]), [own, withoutBlanks(known[key])])
    );
  };
  const lostOf = <Key extends keyof ConnectorDraft>(labels: Readonly<Record<Key, string>>) =>
    (Object.keys(labels) as Key[]).filter(isLost);
  const { secret, secretCleared, oauthClientSecret, oauthClientSecretCleared } = draft;
  const isKeyLost = isSecretLost(secret, secretCleared, secretOf(seen), secretOf(stored));
  const [clientBefore, clientNow] = [clientSecretOf(seen), clientSecretOf(stored)];
  return [
    ...lostOf(TEXT_LABELS).map((key) => `${nameOf(TEXT_LABELS[key])} — ${now[key] === '' ? 'пусто' : `«${now[key]}»`}`),
    ...lostOf(CHOICE_LABELS).map((key) => CHOICE_LABELS[key]),
    ...(isKeyLost ? [SECRET_LABELS.secret] : []),
    ...(isSecretLost(oauthClientSecret, oauthClientSecretCleared, clientBefore, clientNow)
      ? [SECRET_LABELS.oauthClientSecret]
      : []),
  ];
}

/** Blanks and the way in which a list is written aren't saved. */
const withoutBlanks = (value: ConnectorDraft[keyof ConnectorDraft]) =>
  typeof value === 'string' ? splitHeaders(value).join() : value;

const nameOf = (label: string) => label.replace(/ \(.+\)$/, '');

interface StoredSecret {
  readonly isPresent: boolean;
  readonly hint: string | null;
}

const secretOf = ({ secretPresent, secretHint }: ConnectorRecord): StoredSecret => {
  return { isPresent: secretPresent, hint: secretHint };
};
const clientSecretOf = ({ oauthClientSecretPresent, oauthClientSecretHint }: ConnectorRecord): StoredSecret => {
  return { isPresent: oauthClientSecretPresent, hint: oauthClientSecretHint };
};

/** Of a secret the server only tells whether there is one, and how it ends. */
function isSecretLost(typed: string, isCleared: boolean, known: StoredSecret, now: StoredSecret): boolean {
  if (typed.trim() === '' && !isCleared) return false;
  const isOwn = isCleared ? !now.isPresent : now.hint !== null && typed.endsWith(now.hint);
  return !isOwn && isOvertaken(now, [known]);
}
