/*
 * Joins two answers of the server, the groups in the person's own record and the names of the
 * skills on offer, into one offer. The requests run one after the other, and when either fails the
 * whole read fails.
 */
import { asJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { ServerSession } from '../connection/server-link.ts';
import type { BoxSkillsReader } from '../skills/box-skills-reader.ts';
import type { BoxOffer } from './state-notices.ts';

/** What the signed-in person would find at the server now. Fails unless all of it is known. */
export async function readBoxState(
  session: Pick<ServerSession, 'request'>,
  skills: Pick<BoxSkillsReader, 'listOffered'>,
): Promise<BoxOffer> {
  const me = await session.request('me');
  if (me.outcome !== 'response' || me.status !== 200) throw new Error('me is unavailable');
  // A groups field that is no array counts as no groups; an entry without a string id and name is
  // dropped alone.
  const { groups } = asJsonObject(me.body);
  const offered = await skills.listOffered();
  return {
    groups: Array.isArray(groups) ? groups.map(asJsonObject).filter(isGroup) : [],
    skills: offered.map(({ name }) => name),
  };
}

function isGroup(entry: JsonObject): entry is JsonObject & { id: string; name: string } {
  return typeof entry.id === 'string' && typeof entry.name === 'string';
}
