import { asJsonObject } from '../../contract/json-object.ts';
import { hostOf } from './host-of.ts';

/** As much as is known of the signed-in person. */
export interface Identity {
  readonly name: string | null;
  readonly email: string | null;
  /** Of the server. */
  readonly origin: string;
}

const MAX_INITIALS = 2;

export function readIdentity(body: unknown, origin: string): Identity {
  const { name, email } = asJsonObject(asJsonObject(body).user);
  return { name: typeof name === 'string' ? name : null, email: typeof email === 'string' ? email : null, origin };
}

export function resolveUserLabel({ name, email, origin }: Identity): string {
  return [name, email].find((text) => text?.trim()) ?? origin;
}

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
