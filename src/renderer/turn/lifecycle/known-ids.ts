import type { MessageRecord, ThreadMessage } from '../../thread-runtime/thread-message.ts';

/** Messages read anew go on in the place of those that are shown, with what the person has opened there. */
export function withKnownIds(
  fresh: readonly MessageRecord[],
  shown: readonly Pick<ThreadMessage, 'id' | 'role'>[],
): readonly MessageRecord[] {
  const knownIds = fresh.map(({ role }, index) => (shown[index]?.role === role ? shown[index].id : null));
  const taken = new Set(knownIds);
  return fresh.map(({ id, ...message }, index) => {
    const known = knownIds[index] ?? (id !== undefined && !taken.has(id) ? id : null);
    return known === null ? message : { ...message, id: known };
  });
}
