import { z } from 'zod';

/** Where an entry of the catalogue lives, as the box tells it. */
export const recordScopeSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('box') }),
  z.object({ kind: z.literal('group'), groupId: z.string() }),
  z.object({ kind: z.literal('personal'), ownerUserId: z.string() }),
]);
export type RecordScope = z.infer<typeof recordScopeSchema>;

/** Equal for two entries that live in one place. */
export function scopeKey(scope: RecordScope): string {
  if (scope.kind === 'group') return `group:${scope.groupId}`;
  return scope.kind === 'personal' ? `personal:${scope.ownerUserId}` : 'box';
}
