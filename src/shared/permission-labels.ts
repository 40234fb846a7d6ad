/** Where the path of a permission request really leads. */
export const PERMISSION_AREAS = [
  'sandboxes',
  'engine-storage',
  'app-data',
  'temp',
  'elsewhere',
  'network',
  'unverifiable',
  'admin-share',
] as const;
export type PermissionArea = (typeof PERMISSION_AREAS)[number];

/** What makes a path more than a document: instructions for the agent, a thing that starts by itself, a secret. */
export const PERMISSION_GUARDS = ['engine-input', 'launch-point', 'secret-store'] as const;
export type PermissionGuard = (typeof PERMISSION_GUARDS)[number];
