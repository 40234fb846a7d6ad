export type PermissionAction = 'allow' | 'ask' | 'deny';

/** Of several rules that fit, the last one counts. Both texts may hold `*`. */
export interface PermissionRule {
  readonly permission: string;
  readonly pattern: string;
  readonly action: PermissionAction;
}
