/*
 * Checks the person's folder, makes a sandbox for the chat and asks the engine for a session in
 * it. The request runs inside whileMaking, so the chat can be recognised by its sandbox while its
 * id is still unknown. Once the engine has named the id, noteMade records it, and the caller gets
 * the id with both folders. A refusal after the sandbox was made takes the sandbox away again.
 */
import { orvantaMetadata, type PlantedPreset } from '../../../contract/chat-metadata.ts';
import { asJsonObject } from '../../../contract/json-object.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { CreatedSession } from '../../../shared/engine-session.ts';
import { refusal, success } from '../../../shared/result.ts';
import type { Logger } from '../../log/logger.ts';
import { type EngineRequests, refusalOf } from '../engine-requests.ts';
import { newSandbox, removeSandbox } from '../folders/sandbox.ts';
import type { WorkingFolders } from '../folders/working-folders.ts';
import type { KnownChats } from './known-chats.ts';

interface SessionCreationDeps {
  readonly requests: EngineRequests;
  readonly knownChats: Pick<KnownChats, 'whileMaking' | 'noteMade'>;
  readonly chatsRoot: string;
  readonly folders: Pick<WorkingFolders, 'problemOf' | 'grantFolder'>;
  readonly logger: Logger;
}

export type CreateSession = (
  workingDirectory: string | null,
  temporary?: boolean,
  preset?: PlantedPreset | null,
) => Promise<ChatResult<CreatedSession>>;

/** Makes chats, each in a folder of its own; the person's folder is only named in what the engine keeps about them. */
export function createSessionCreation(deps: SessionCreationDeps): CreateSession {
  const { requests, knownChats, chatsRoot, folders, logger } = deps;

  // A refusal from here leaves the sandbox in place; the caller removes it.
  const createIn = async (
    sandbox: string,
    ...[workingDirectory, temporary = false, preset = null]: Parameters<CreateSession>
  ): Promise<ChatResult<CreatedSession>> => {
    const reply = await requests.ask('to create a session', {
      method: 'POST',
      path: '/session',
      query: { directory: sandbox },
      body: { metadata: orvantaMetadata(workingDirectory, temporary, preset) },
    });
    if (!reply.ok) return reply;
    const { id, directory, title } = asJsonObject(reply.value);
    if (typeof id !== 'string' || id === '') return refusal('Engine created a session without an id');
    // Noted before grantFolder is awaited, so the chat is already known as temporary or not while
    // that runs.
    knownChats.noteMade(id, { temporary, preset });
    return success({
      id,
      // The engine's own spelling: its later listings use it too.
      directory: typeof directory === 'string' && directory !== '' ? directory : sandbox,
      workingDirectory,
      resolvedWorkingDirectory: await folders.grantFolder(workingDirectory),
      title: typeof title === 'string' ? title : null,
    });
  };

  return async (workingDirectory, temporary, preset) => {
    // Asked before anything is made, so a refusal here leaves nothing to clear away.
    const problem = await folders.problemOf(workingDirectory);
    if (problem !== null) return refusal(problem);
    let sandbox: string;
    try {
      sandbox = newSandbox(chatsRoot);
    } catch (error) {
      // A folder that can't be made reaches the caller as a refusal, like the other failures, and
      // not as a rejected promise.
      return refusalOf(error);
    }
    return knownChats.whileMaking(sandbox, async () => {
      const created = await createIn(sandbox, workingDirectory, temporary, preset);
      if (!created.ok) {
        // A failed removal is just logged, so the caller still learns why the chat was not made.
        await removeSandbox(chatsRoot, sandbox).catch((error: unknown) => {
          logger.warn('chat: the folder of a chat that was not made stays', { sandbox, error });
        });
      }
      return created;
    });
  };
}
