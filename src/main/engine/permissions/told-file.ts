import { asJsonObject } from '../../../contract/json-object.ts';
import type { ToldFile } from '../../../shared/permission-reply.ts';
import type { EngineEventRelay } from '../events/engine-event-relay.ts';
import { whatLiesAt } from './file-deed.ts';

/** Whether a file is still what the person was told of: while a question waits, others may make the file or turn a link. */
export async function isAsTold(
  { path, folder, resolvedPath, isNew }: ToldFile,
  relay: EngineEventRelay,
): Promise<boolean> {
  const question = { id: null, type: 'permission.asked', sessionID: null, directory: folder, project: null };
  const { properties } = await relay({ ...question, properties: { metadata: { filepath: path } } });
  if (asJsonObject(properties.metadata).resolvedPath !== resolvedPath) return false;
  return !isNew || (await whatLiesAt(resolvedPath)) === 'nothing';
}
