import { z } from 'zod';
import { dictionary } from './dictionary.ts';

// What the request itself needs; a person's value there would break it or speak for the server.
const FORBIDDEN_HEADERS = new Set([
  'host',
  'content-length',
  'content-type',
  'accept',
  'transfer-encoding',
  'connection',
  'upgrade',
  'te',
  'trailer',
  'cookie',
  'accept-encoding',
  'expect',
  'user-agent',
]);

function mayCarryPersonalValue(headerName: string): boolean {
  const name = headerName.toLowerCase();
  return !FORBIDDEN_HEADERS.has(name) && !name.startsWith('mcp-') && !name.startsWith('proxy-');
}

/** Where a person's value goes in the request to the service. */
export const personalFieldDestinationSchema = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('header'),
    name: z
      .string()
      .regex(/^[A-Za-z0-9-]{1,64}$/)
      .refine(mayCarryPersonalValue, 'header cannot carry a personal value'),
  }),
  z.strictObject({ kind: z.literal('bearer') }),
  z.strictObject({ kind: z.literal('query'), name: z.string().regex(/^[A-Za-z0-9_.-]{1,64}$/) }),
  z.strictObject({ kind: z.literal('basic'), part: z.enum(['user', 'password']) }),
  /** A label in the service's address, which the value replaces. */
  z.strictObject({ kind: z.literal('path'), name: z.string().regex(/^[A-Za-z][A-Za-z0-9_]{0,31}$/) }),
]);
export type PersonalFieldDestination = z.infer<typeof personalFieldDestinationSchema>;

const personalFieldId = z.string().regex(/^[a-z][a-z0-9_]{0,31}$/);

export const personalFieldSchema = z.strictObject({
  id: personalFieldId,
  label: z.string().trim().min(1).max(80),
  /** Hidden while typed, never shown again. */
  secret: z.boolean(),
  hint: z.string().trim().max(200).default(''),
  destination: personalFieldDestinationSchema,
});
export type PersonalField = z.infer<typeof personalFieldSchema>;

/** What each person fills in to use a connector as themselves. */
export const personalAccessSchema = z
  .strictObject({ fields: z.array(personalFieldSchema).min(1).max(8) })
  .superRefine(({ fields }, issues) => {
    for (const message of schemeConflicts(fields)) issues.addIssue({ code: 'custom', message });
  });
export type PersonalAccess = z.infer<typeof personalAccessSchema>;

/** Two values that would meet in one place of the request, or a login without its password. */
function schemeConflicts(fields: readonly PersonalField[]): string[] {
  const conflicts: string[] = [];
  const taken = new Set<string>();
  const take = (place: string, conflict: string) => {
    if (taken.has(place)) conflicts.push(conflict);
    taken.add(place);
  };
  let bearers = 0;
  let logins = 0;
  let passwords = 0;
  for (const { id, destination } of fields) {
    take(`id ${id}`, 'field ids must be unique');
    switch (destination.kind) {
      case 'header':
        take(`header ${destination.name.toLowerCase()}`, 'header names must be unique');
        break;
      case 'query':
        take(`query ${destination.name}`, 'query names must be unique');
        break;
      case 'path':
        take(`path ${destination.name}`, 'path labels must be unique');
        break;
      case 'bearer':
        bearers += 1;
        break;
      case 'basic':
        if (destination.part === 'user') logins += 1;
        else passwords += 1;
        break;
    }
  }
  if (bearers > 1) conflicts.push('only one field can go to bearer');
  if (logins > 1 || passwords > 1) conflicts.push('basic takes one login and one password');
  if (logins !== passwords) conflicts.push('basic needs both login and password');
  if (bearers + logins > 0 && taken.has('header authorization')) conflicts.push('authorization is already taken');
  if (bearers > 0 && logins > 0) conflicts.push('bearer and basic cannot both be used');
  return conflicts;
}

// A control character could end the header that the value goes into.
const personalValue = z
  .string()
  .min(1)
  .max(4096)
  .regex(/^[ -~\u0080-\uffff]*$/);

/** Values by field id. */
export const personalValuesSchema = dictionary(personalValue, personalFieldId);

export const personalConnectInputSchema = z.strictObject({ values: personalValuesSchema });
export type PersonalConnectInput = z.infer<typeof personalConnectInputSchema>;
