import { isJsonObject } from '../../../contract/json-object.ts';
import { resolveDeepest } from '../../data-folder/real-place.ts';

/** Stands wherever the path of the chats' own folders stood. */
const CHAT_FILES_LABEL = 'файлы чата';

/**
 * Gives a function that replaces the path of the chats' own folders in every text of a JSON value, however it is
 * written there. Links that lead to the folders are followed once.
 */
export function sandboxPathRemover(chatsRoot: string): (value: unknown) => unknown {
  const spellings = longestFirst([...spellingsOf(chatsRoot), ...spellingsOf(resolveDeepest(chatsRoot))]);
  // Every spelling holds one of these, and few texts hold any: a long one is searched as seldom as can be.
  const shortest = spellings.filter((text) => !spellings.some((other) => other !== text && text.includes(other)));

  const remove = (value: unknown): unknown => {
    if (typeof value === 'string') {
      if (!shortest.some((spelling) => value.includes(spelling))) return value;
      return spellings.reduce((text, spelling) => text.replaceAll(spelling, CHAT_FILES_LABEL), value);
    }
    if (Array.isArray(value)) return value.map(remove);
    if (!isJsonObject(value)) return value;
    return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, remove(member)]));
  };
  return remove;
}

/** With either kind of slash, and as what follows a slash. */
function spellingsOf(path: string): readonly string[] {
  const whole = [path.replaceAll('\\', '/'), path.replaceAll('/', '\\')];
  return longestFirst([...whole, ...whole.map((spelling) => spelling.replace(/^[\\/]/, ''))]);
}

function longestFirst(texts: readonly string[]): readonly string[] {
  return [...new Set(texts)].filter((text) => text !== '').sort((one, other) => other.length - one.length);
}
