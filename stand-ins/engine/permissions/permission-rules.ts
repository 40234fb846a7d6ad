import { z } from 'zod';

type PermissionAction = 'allow' | 'ask' | 'deny';

/** Of several rules that fit, the last one counts. Both texts may hold `*`. */
export interface PermissionRule {
  readonly permission: string;
  readonly pattern: string;
  readonly action: PermissionAction;
}

const actionSchema = z.enum(['allow', 'ask', 'deny']);

/** By permission: one word for everything, or one for each pattern, the general ones first. */
export const permissionTableSchema = z.record(z.string(), z.union([actionSchema, z.record(z.string(), actionSchema)]));

/** What holds before a configuration says anything. */
export const DEFAULT_RULES: readonly PermissionRule[] = [
  { permission: '*', pattern: '*', action: 'allow' },
  { permission: 'external_directory', pattern: '*', action: 'ask' },
  { permission: 'doom_loop', pattern: '*', action: 'ask' },
  { permission: 'websearch', pattern: '*', action: 'ask' },
  { permission: 'browser_irreversible', pattern: '*', action: 'ask' },
  // Only an agent that is told so puts questions to the person.
  { permission: 'question', pattern: '*', action: 'deny' },
];

export function rulesOf(table: z.infer<typeof permissionTableSchema> = {}): readonly PermissionRule[] {
  return Object.entries(table).flatMap(([permission, word]) =>
    Object.entries(typeof word === 'string' ? { '*': word } : word).map(([pattern, action]) => ({
      permission,
      pattern,
      action,
    })),
  );
}

/** The last rule that fits decides; what no rule speaks of is asked about. */
export function actionFor(rules: readonly PermissionRule[], permission: string, subject: string): PermissionAction {
  const rule = rules.findLast((each) => fits(each.permission, permission) && fits(each.pattern, subject));
  return rule?.action ?? 'ask';
}

/** Whether no call of a tool could be allowed, so that the model needn't know of it. */
export function isSwitchedOff(rules: readonly PermissionRule[], permission: string): boolean {
  const spoken = rules.filter((rule) => fits(rule.permission, permission));
  const general = spoken.findLastIndex(({ pattern }) => pattern === '*');
  return general !== -1 && spoken.slice(general).every(({ action }) => action === 'deny');
}

/** These systems take two spellings of a name for one file. */
const CASE_COUNTS = process.platform !== 'win32' && process.platform !== 'darwin';

function fits(pattern: string, text: string): boolean {
  const literals = pattern.split('*').map((literal) => literal.replace(/[\\^$.+?()[\]{}|]/g, '\\$&'));
  return new RegExp(`^${literals.join('.*')}$`, CASE_COUNTS ? 's' : 'si').test(text);
}
