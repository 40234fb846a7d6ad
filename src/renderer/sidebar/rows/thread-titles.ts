import type { ThreadView } from '../../../contract/threads.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { firstText } from '../../../shared/first-text.ts';
import type { KnownWords } from './first-words.ts';

export const DRAFT_TITLE = 'Новый чат';
export const REMOTE_UNTITLED = 'Без названия';
const FIRST_WORDS = 7;

type Titled = Pick<LocalSession, 'id' | 'title'>;

/** The beginning of a text as a title. */
export function firstWords(text: string): string | null {
  const words = text.split(/\s+/).filter(Boolean);
  if (words.length === 0) return null;
  return words.slice(0, FIRST_WORDS).join(' ') + (words.length > FIRST_WORDS ? '…' : '');
}

/** What a chat of this device is called. */
export function threadTitle(session: Titled, known: KnownWords): string {
  return ownTitle(session, known) ?? DRAFT_TITLE;
}

/** What renaming the chat begins with. */
export function editableTitle(session: Titled, known: KnownWords): string {
  return ownTitle(session, known) ?? '';
}

function ownTitle({ id, title }: Titled, known: KnownWords): string | null {
  const first = known.get(id);
  return legible(first?.birth === title ? first.words : title);
}

/** What the server calls a chat. */
export function serverTitle({ info }: Pick<ThreadView, 'info'>): string | null {
  return legible(firstText(info.title));
}

/** A row of blanks alone would be one without a name. */
const legible = (title: string | null) =>
  title !== null && /[^\s\p{Default_Ignorable_Code_Point}]/u.test(title) ? title : null;
