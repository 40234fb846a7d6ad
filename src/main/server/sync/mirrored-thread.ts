import { plantedWorkingDirectory } from '../../../contract/chat-metadata.ts';
import type { JsonObject } from '../../../contract/json-object.ts';
import { isSandbox } from '../../data-folder/real-place.ts';
import { breathe } from './breathe.ts';
import type { EngineThread } from './engine-thread.ts';
import { sandboxPathRemover } from './sandbox-paths.ts';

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
