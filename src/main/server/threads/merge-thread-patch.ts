import { type ThreadPatch, threadPatchKeys } from '../../../contract/threads.ts';

export type ThreadPatchField = (typeof threadPatchKeys)[number];

/** What the edit sets; null is a value, absence isn't. */
export function fieldsOf(patch: ThreadPatch): readonly ThreadPatchField[] {
  return threadPatchKeys.filter((field) => patch[field] !== undefined);
}

/**
 * One edit in place of two. The server ends a pin when the chat is archived or moved into a group, and takes a pinned
 * chat out of the archive: an earlier wish that the later one would have ended must not be sent beside it.
 */
export function mergeThreadPatch(pending: ThreadPatch | null, patch: ThreadPatch): ThreadPatch {
  const merged = { ...pending };
  const endsPin = patch.archived === true || typeof patch.group_id === 'string';
  if (endsPin && merged.pinned) delete merged.pinned;
  if (patch.pinned && merged.archived) delete merged.archived;
  for (const field of fieldsOf(patch)) Object.assign(merged, { [field]: patch[field] });
  return merged;
}
