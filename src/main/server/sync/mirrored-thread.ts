import { plantedWorkingDirectory } from '../../../contract/chat-metadata.ts';
import { isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import { isSandbox, resolveDeepest } from '../../data-folder/real-place.ts';
import { breathe } from './breathe.ts';
import type { EngineThread } from './engine-thread.ts';

/**
 * The chat as the server may see it, and can store it. Where the application keeps a chat's own folder is nobody else's
 * business; a folder of the person's own is shown as it is.
 */
export async function mirroredThread(thread: EngineThread, chatsRoot: string): Promise<EngineThread> {
  const { directory } = thread.session;
  if (typeof directory === 'string' && !(await isSandbox(chatsRoot, directory))) return withTexts(thread, storableText);

  const session = withoutPath(thread.session);
  delete session.directory;
  const planted = plantedWorkingDirectory(session.metadata);
  if (planted.planted && planted.value !== null) session.directory = planted.value;
  const messages = thread.messages.map(({ info, parts }) => ({ info: withoutPath(info), parts }));
  const withoutSandboxPaths = sandboxPathRemover(chatsRoot);
  return withTexts({ session, messages }, (text) => withoutSandboxPaths(storableText(text)));
}

const withoutPath = ({ path: _, ...record }: JsonObject): JsonObject => record;

/** The server stores no text with a NUL or half a character; tools may well have read such a one from a file. */
const storableText = (text: string) => text.toWellFormed().replaceAll('\0', '\uFFFD');

async function withTexts({ session, messages }: EngineThread, shown: (text: string) => string): Promise<EngineThread> {
  const shownMessages: { info: JsonObject; parts: unknown[] }[] = [];
  for (const { info, parts } of messages) {
    const message = { info: replaceTexts(info, shown) as JsonObject, parts: [] as unknown[] };
    for (const part of parts) {
      message.parts.push(replaceTexts(part, shown));
      await breathe();
    }
    shownMessages.push(message);
  }
  return { session: replaceTexts(session, shown) as JsonObject, messages: shownMessages };
}

function replaceTexts(value: unknown, shown: (text: string) => string): unknown {
  if (typeof value === 'string') return shown(value);
  if (Array.isArray(value)) return value.map((member) => replaceTexts(member, shown));
  if (!isJsonObject(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, member]) => [storableText(key), replaceTexts(member, shown)]),
  );
}

/** Stands wherever the path of the chats' own folders stood. */
const CHAT_FILES_LABEL = 'файлы чата';

/**
 * Gives a function that replaces the path of the chats' own folders in a text, however it is written there. Links that
 * lead to the folders are followed once.
 */
function sandboxPathRemover(chatsRoot: string): (text: string) => string {
  const spellings = longestFirst([...spellingsOf(chatsRoot), ...spellingsOf(resolveDeepest(chatsRoot))]);
  // Every spelling holds one of these, and few texts hold any: a long one is searched as seldom as can be.
  const shortest = spellings.filter((text) => !spellings.some((other) => other !== text && text.includes(other)));

  return (text) => {
    if (!shortest.some((spelling) => text.includes(spelling))) return text;
    return spellings.reduce((shown, spelling) => shown.replaceAll(spelling, CHAT_FILES_LABEL), text);
  };
}

/** With either kind of slash, and as what follows a slash. */
function spellingsOf(path: string): readonly string[] {
  const whole = [path.replaceAll('\\', '/'), path.replaceAll('/', '\\')];
  return longestFirst([...whole, ...whole.map((spelling) => spelling.replace(/^[\\/]/, ''))]);
}

function longestFirst(texts: readonly string[]): readonly string[] {
  return [...new Set(texts)].filter((text) => text !== '').sort((one, other) => other.length - one.length);
}
