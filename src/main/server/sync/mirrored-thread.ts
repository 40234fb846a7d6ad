import { plantedWorkingDirectory } from '../../../contract/chat-metadata.ts';
import { isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import { isSandbox, resolveDeepest } from '../../data-folder/real-place.ts';
import { breathe } from './breathe.ts';
import type { EngineThread } from './engine-thread.ts';

/**
 * The chat as the server may see it. Where the application keeps a chat's own folder is nobody else's business; a folder
 * of the person's own is shown as it is.
 */
export async function mirroredThread(thread: EngineThread, chatsRoot: string): Promise<EngineThread> {
  const { directory, path: _, ...session } = thread.session;
  if (typeof directory === 'string' && !(await isSandbox(chatsRoot, directory))) return thread;

  const planted = plantedWorkingDirectory(session.metadata);
  if (planted.planted && planted.value !== null) session.directory = planted.value;
  const withoutSandboxPaths = sandboxPathRemover(chatsRoot);
  const messages: { info: JsonObject; parts: unknown[] }[] = [];
  for (const { info, parts } of thread.messages) {
    const { path: _, ...shown } = info;
    const message = { info: withoutSandboxPaths(shown) as JsonObject, parts: [] as unknown[] };
    for (const part of parts) {
      message.parts.push(withoutSandboxPaths(part));
      await breathe();
    }
    messages.push(message);
  }
  return { session: withoutSandboxPaths(session) as JsonObject, messages };
}

/** Stands wherever the path of the chats' own folders stood. */
const CHAT_FILES_LABEL = 'файлы чата';

/**
 * Gives a function that replaces the path of the chats' own folders in every text of a JSON value, however it is
 * written there. Links that lead to the folders are followed once.
 */
function sandboxPathRemover(chatsRoot: string): (value: unknown) => unknown {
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
