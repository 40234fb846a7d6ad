/** Where the path of a permission request really leads. */
export type PermissionArea =
  'sandboxes' | 'engine-storage' | 'app-data' | 'temp' | 'elsewhere' | 'network' | 'unverifiable' | 'admin-share';

/** What makes a path more than a document: instructions for the agent, a thing that starts by itself, a secret. */
export type PermissionGuard = 'engine-input' | 'launch-point' | 'secret-store';
