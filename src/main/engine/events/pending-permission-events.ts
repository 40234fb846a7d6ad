import { isAbsolute } from 'node:path';
import { isJsonObject } from '../../../contract/json-object.ts';
import type { ChatResult, PendingRequests } from '../../../shared/chat-result.ts';
import type { EngineEvent, RelayedEvent } from '../../../shared/engine-event.ts';
import { success } from '../../../shared/result.ts';
import type { EngineEventRelay } from './engine-event-relay.ts';

interface PendingPermissionDeps {
  readonly folders: readonly string[];
  /** What waits for the person in one folder, as the engine lists it. */
  listPermissions(folder: string): Promise<ChatResult<unknown>>;
  listQuestions(folder: string): Promise<ChatResult<unknown>>;
  readonly relay: EngineEventRelay;
  /** Null drops the event: it has been answered meanwhile. */
  prepare(event: RelayedEvent): Promise<RelayedEvent | null>;
}

/** The requests that wait for the person, as the events that a window may have missed. */
export async function pendingPermissionEvents(deps: PendingPermissionDeps): Promise<PendingRequests> {
  const { folders, listPermissions, listQuestions, relay, prepare } = deps;
  const unread = new Set<string>();
  const eventsOf = async (type: string, folder: string, list: Promise<ChatResult<unknown>>) => {
    const requests = await list.catch(() => null);
    if (requests?.ok && Array.isArray(requests.value)) {
      return requests.value.flatMap((request) => askedIn(type, folder, request) ?? []);
    }
    unread.add(folder);
    return [];
  };
  const listed = await Promise.all(
    folders.flatMap((folder) => [
      eventsOf('permission.asked', folder, listPermissions(folder)),
      eventsOf('question.asked', folder, listQuestions(folder)),
    ]),
  );
  const events = await Promise.all(listed.flat().map(async (event) => prepare(await relay(event))));
  return { ...success(events.filter((event) => event !== null)), ...(unread.size > 0 && { unread: [...unread] }) };
}

function askedIn(type: string, folder: string, request: unknown): EngineEvent | null {
  if (!isJsonObject(request)) return null;
  const { id, sessionID } = request;
  if (typeof id !== 'string' || id === '' || typeof sessionID !== 'string' || sessionID === '') return null;
  return { id: null, type, sessionID, directory: folder, project: null, properties: request };
}

/** Where the engine has worked since it became ready: it lists what waits for the person folder by folder. */
export class EngineFolders {
  readonly #folders = new Set<string>();

  observe({ type, directory }: Pick<EngineEvent, 'type' | 'directory'>): void {
    if (directory === null) return;
    if (type === 'session.deleted') this.#folders.delete(directory);
    else this.note(directory);
  }

  note(folder: string): void {
    if (isAbsolute(folder)) this.#folders.add(folder);
  }

  list(): readonly string[] {
    return [...this.#folders];
  }

  reset(): void {
    this.#folders.clear();
  }
}
