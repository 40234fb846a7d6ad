import { asJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { pluralRu, type RussianForms } from '../../shared/plural-ru.ts';
import type { StateNotice } from '../../shared/state-notice.ts';
import type { ServerSession } from './connection/server-session.ts';
import { type BoxSkillsReader, SessionMissing } from './skills/box-skills-reader.ts';

/** What the server has for the person. */
export interface BoxOffer {
  readonly groups: readonly { readonly id: string; readonly name: string }[];
  /** Names of the skills of the catalogue. */
  readonly skills: readonly string[];
}

export interface BoxState extends BoxOffer {
  readonly reachable: boolean;
}

export interface StateWatchHooks {
  /** Null without a session, when nothing can be learnt. Fails whenever the server doesn't say. */
  read(): Promise<BoxOffer | null>;
  announce(notice: StateNotice): void;
}

/** Tells what has changed at the server from one look to the next. */
export class StateWatch {
  readonly #hooks: StateWatchHooks;
  #last: BoxState | null = null;
  #begun = 0;
  #counted = 0;
  /** The latest look that may not show yet which skills the person has changed. */
  #changedSkillsAt: number | null = null;

  constructor(hooks: StateWatchHooks) {
    this.#hooks = hooks;
  }

  /** The person has changed the skills themselves, of which they needn't hear. */
  skillsChangedHere(): void {
    this.#changedSkillsAt = this.#begun;
  }

  async look(): Promise<void> {
    this.#begun += 1;
    const turn = this.#begun;
    const offer = await this.#hooks.read().catch(() => 'unreachable' as const);
    if (offer === null) return;
    // A look begun later has ended already: what this one saw is older, and would be told as a change back.
    if (turn < this.#counted) return;
    this.#counted = turn;
    const isReachable = offer !== 'unreachable';
    const { groups, skills } = isReachable ? offer : (this.#last ?? { groups: [], skills: [] });
    const before = this.#last && this.#changedSkillsAt !== null ? { ...this.#last, skills } : this.#last;
    if (isReachable && this.#changedSkillsAt !== null && turn > this.#changedSkillsAt) this.#changedSkillsAt = null;
    this.#last = { groups, skills, reachable: isReachable };
    for (const notice of stateNotices(before, this.#last)) this.#hooks.announce(notice);
  }
}

/** What the signed-in person would find at the server now; null without a session. Fails unless all of it is known. */
export async function readBoxState(
  session: Pick<ServerSession, 'request'>,
  skills: Pick<BoxSkillsReader, 'listOffered'>,
): Promise<BoxOffer | null> {
  const me = await session.request('me');
  if (me.outcome === 'no_session' || (me.outcome === 'response' && me.status === 401)) return null;
  if (me.outcome !== 'response' || me.status !== 200) throw new Error('me is unavailable');
  const { groups } = asJsonObject(me.body);
  const offered = await skills.listOffered().catch((error: unknown) => {
    if (error instanceof SessionMissing) return null;
    throw error;
  });
  if (!offered) return null;
  return {
    groups: Array.isArray(groups) ? groups.map(asJsonObject).filter(isGroup) : [],
    skills: offered.map(({ name }) => name),
  };
}

function isGroup(entry: JsonObject): entry is JsonObject & { id: string; name: string } {
  return typeof entry.id === 'string' && typeof entry.name === 'string';
}

const BOX_LOST: StateNotice = { kind: 'box-lost', title: 'Сервер не отвечает', body: 'Чат подождёт связи.' };
const BOX_BACK: StateNotice = { kind: 'box-back', title: 'Связь с сервером вернулась', body: 'Можно продолжать.' };

const SKILLS: RussianForms = ['навык', 'навыка', 'навыков'];

/** What the person should hear of. Before the first look nothing is known, so that nothing has changed. */
export function stateNotices(before: BoxState | null, after: BoxState): readonly StateNotice[] {
  if (!before) return [];
  if (before.reachable !== after.reachable) return [after.reachable ? BOX_BACK : BOX_LOST];
  return after.reachable ? offerNotices(before, after) : [];
}

function offerNotices(before: BoxOffer, after: BoxOffer): readonly StateNotice[] {
  const left = missingFrom(after.groups, before.groups);
  const joined = missingFrom(before.groups, after.groups);
  const gone = before.skills.filter((name) => !after.skills.includes(name));
  const added = after.skills.filter((name) => !before.skills.includes(name));
  const notices: StateNotice[] = [];
  if (left.length > 0) {
    notices.push({
      kind: 'groups-left',
      title: `Вас убрали из ${pluralRu(left.length, ['группы', 'групп', 'групп'])} ${namesOf(left)}`,
      body:
        gone.length === 0
          ? 'Набор навыков не изменился.'
          : `${counted(gone)} больше ${pluralRu(gone.length, ['недоступен', 'недоступны', 'недоступны'])}.`,
    });
  }
  if (joined.length > 0) {
    notices.push({
      kind: 'groups-joined',
      title: `Вас добавили в ${pluralRu(joined.length, ['группу', 'группы', 'групп'])} ${namesOf(joined)}`,
      body: added.length === 0 ? 'Новых навыков это не добавило.' : `Появилось ${counted(added)}.`,
    });
  }
  return notices.length === 0 && gone.length > 0 ? [skillsGone(gone)] : notices;
}

function skillsGone(gone: readonly string[]): StateNotice {
  return {
    kind: 'skills-gone',
    title:
      gone.length === 1
        ? `Навык «${gone[0]}» больше вам не доступен`
        : `${counted(gone)} больше вам ${pluralRu(gone.length, ['не доступен', 'не доступны', 'не доступны'])}`,
    body: 'Это изменилось не по вашей воле. Если навык нужен — спросите администратора.',
  };
}

/** A group may get another name and stays the same. */
function missingFrom(there: BoxOffer['groups'], groups: BoxOffer['groups']): BoxOffer['groups'] {
  const ids = new Set(there.map(({ id }) => id));
  return groups.filter(({ id }) => !ids.has(id));
}

const namesOf = (groups: BoxOffer['groups']) => groups.map(({ name }) => `«${name}»`).join(', ');

const counted = (skills: readonly string[]) => `${skills.length} ${pluralRu(skills.length, SKILLS)}`;
