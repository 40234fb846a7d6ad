/*
 * Describes whom a catalogue entry is for as a union told apart by kind, where the group kind
 * alone needs an id.
 */
import { z } from 'zod';
import { opencodeIdSchema } from './fields.ts';

/** Who an entry of the organisation's catalogue is for. */
export const scopeRefSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('box') }),
  z.object({ kind: z.literal('group'), groupId: opencodeIdSchema }),
  z.object({ kind: z.literal('personal') }),
]);
export type ScopeRef = z.infer<typeof scopeRefSchema>;

export const scopeChangeSchema = z.object({ scope: scopeRefSchema });
export type ScopeChange = z.infer<typeof scopeChangeSchema>;
