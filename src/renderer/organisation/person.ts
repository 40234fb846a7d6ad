import { type QueryClient, queryOptions, useQuery } from '@tanstack/react-query';
import { asJsonObject } from '../../contract/json-object.ts';
import { jsonObjectIn } from '../../shared/json-object-in.ts';
import { bridge } from '../page-bridge.ts';
import { reread } from '../state/query-client.ts';
import { readStored, writeStored } from '../state/stored-text.ts';
import { hostOf } from '../wording/host-of.ts';
import { type Role, readList, readNamed, readRoleValue, textOrNull } from './catalogue-records.ts';

/** A department that the person belongs to. */
export interface OwnGroup {
  readonly id: string;
  readonly name: string;
  readonly manages: boolean;
}

/** Whoever is signed in, as the server knows them. */
export interface Person {
  readonly id: string | null;
  readonly name: string | null;
  readonly email: string | null;
  readonly role: Role | null;
  readonly ownGroups: readonly OwnGroup[];
}

export function readPerson(body: unknown): Person {
  const { id, name, email, role } = asJsonObject(asJsonObject(body).user);
  return {
    ...{ id: textOrNull(id), name: textOrNull(name), email: textOrNull(email), role: readRoleValue(role) },
    ownGroups: readList(body, 'groups', (entry) => {
      const named = readNamed(entry);
      return named && { ...named, manages: entry.level === 'manager' };
    }),
  };
}

const PERSON_KEY = ['person'];
const LAST_KNOWN_KEY = 'orvanta.signed-in';
const ASK_AGAIN_MS = 30_000;

const personQuery = queryOptions({
  queryKey: PERSON_KEY,
  async queryFn() {
    const reply = await bridge().api.request('me');
    if (reply.outcome !== 'response' || reply.status !== 200) throw new Error('The server did not tell who this is');
    const person = readPerson(reply.body);
    noteKnownPerson(person);
    return person;
  },
  staleTime: Number.POSITIVE_INFINITY,
  refetchInterval: ({ state }) => (state.data === undefined ? ASK_AGAIN_MS : false),
});

/** Null until the server has told. */
export const usePerson = (): Person | null => useQuery(personQuery).data ?? null;

/** Their role and departments may have changed. What can't be read anew stays. */
export const rereadPerson = (cache: QueryClient): Promise<void> => reread(cache, PERSON_KEY);

/** For as long as the server doesn't tell who is signed in. */
export const noteKnownPerson = ({ name, email }: Pick<Person, 'name' | 'email'>) =>
  writeStored(LAST_KNOWN_KEY, JSON.stringify({ name, email }));

/** What the signed-in person was called when the server last told, or what they have signed in with. */
export function lastKnownPerson(): Pick<Person, 'name' | 'email'> {
  const { name, email } = jsonObjectIn(readStored(LAST_KNOWN_KEY) ?? '') ?? {};
  return { name: textOrNull(name), email: textOrNull(email) };
}

/** Whoever signs in next may be somebody else. */
export const forgetKnownPerson = () => writeStored(LAST_KNOWN_KEY, null);

/** As much as names a person; the origin is that of the server. */
export interface Identity extends Pick<Person, 'name' | 'email'> {
  readonly origin: string;
}

export function resolveUserLabel({ name, email, origin }: Identity): string {
  return [name, email].find((text) => text?.trim()) ?? origin;
}

const MAX_INITIALS = 2;

/** At most two letters; none where no name has any. */
export function userInitials({ name, email, origin }: Identity): string {
  const account = email?.split('@')[0] ?? '';
  const wordLists = [name?.split(/\s+/) ?? [], account.split(/[._+-]+/), [hostOf(origin)]];
  return wordLists.map(initialsOf).find((initials) => initials !== '') ?? '';
}

function initialsOf(words: readonly string[]): string {
  const letters = words.flatMap((word) => /\p{L}/u.exec(word) ?? []);
  // One letter may have two capitals, such as ß.
  return letters.slice(0, MAX_INITIALS).join('').toUpperCase().slice(0, MAX_INITIALS);
}
