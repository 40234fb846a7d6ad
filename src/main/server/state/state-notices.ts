/*
 * Turns the difference between two states of the server into texts for the person. A change in
 * reachability is told by itself; otherwise, while the server answers, the offers are compared by
 * group id and by skill name. Changes of groups come first and carry the count of skills in their
 * body, and lost skills get a notice of their own only when no group has changed. Nothing is kept
 * between calls: the caller holds the earlier state.
 */
import { pluralRu, type RussianForms } from '../../../shared/plural-ru.ts';
import type { StateNotice } from '../../../shared/state-notice.ts';

/** What the server has for the person. */
export interface BoxOffer {
  readonly groups: readonly { readonly id: string; readonly name: string }[];
  /** Names of the skills of the catalogue. */
  readonly skills: readonly string[];
}

/**
 * While the server is away, groups and skills are the last known ones, not what it has now.
 */
export interface BoxState extends BoxOffer {
  readonly reachable: boolean;
}

const BOX_LOST: StateNotice = { kind: 'box-lost', title: 'Сервер не отвечает', body: 'Чат подождёт связи.' };
const BOX_BACK: StateNotice = { kind: 'box-back', title: 'Связь с сервером вернулась', body: 'Можно продолжать.' };

const SKILLS: RussianForms = ['навык', 'навыка', 'навыков'];

/** What the person should hear of. Before the first look nothing is known, so that nothing has changed. */
export function stateNotices(before: BoxState | null, after: BoxState): readonly StateNotice[] {
  if (!before) return [];
  // What else changed meanwhile goes untold: with A before the outage and B after it, only the
  // return is announced.
  if (before.reachable !== after.reachable) return [after.reachable ? BOX_BACK : BOX_LOST];
  return after.reachable ? offerNotices(before, after) : [];
}

function offerNotices(before: BoxOffer, after: BoxOffer): readonly StateNotice[] {
  // The second list is the one filtered, so groups left bear their old names and groups joined
  // their new ones. From A, B to A, C this gives B as left and C as joined.
  const left = missingFrom(after.groups, before.groups);
  const joined = missingFrom(before.groups, after.groups);
  const gone = before.skills.filter((name) => !after.skills.includes(name));
  const added = after.skills.filter((name) => !before.skills.includes(name));
  const notices: StateNotice[] = [];
  if (left.length > 0) {
    // After «из» the forms for few and for many are the same: one group gives «группы», two or
    // five give «групп».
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
  // Skills that were only added are no news: one before and three after gives an empty list.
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
  // Compared by id, since a comparison by name would tell a renamed group as one left and one
  // joined.
  const ids = new Set(there.map(({ id }) => id));
  return groups.filter(({ id }) => !ids.has(id));
}

const namesOf = (groups: BoxOffer['groups']) => groups.map(({ name }) => `«${name}»`).join(', ');

/**
 * Three names give «3 навыка», eleven «11 навыков».
 */
const counted = (skills: readonly string[]) => `${skills.length} ${pluralRu(skills.length, SKILLS)}`;
