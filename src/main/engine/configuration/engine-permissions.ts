import {
  BLENDER_RUN_PYTHON,
  BROWSER_SITE,
  GATEWAY_PREFIX,
  LIBRARY_FILE_PERMISSION,
  LOCAL_FILE_UPLOAD_PERMISSION,
  SPREADSHEET_OVERWRITE_PERMISSION,
} from '../../../contract/tool-names.ts';

export type PermissionAction = 'allow' | 'ask' | 'deny';
/** By permission; a table within it is by pattern, of which the last that fits counts. */
export type PermissionTable = Readonly<Record<string, PermissionAction | Readonly<Record<string, PermissionAction>>>>;

/** Whatever is asked reaches the application: only it knows a chat's folders and what the person has allowed. */
export function renderPermissions(secretFileNames: readonly string[]): PermissionTable {
  const secretFiles = Object.fromEntries(secretFileNames.map((name) => [`*${name}`, 'deny' as const]));
  const askedWrites = { '*': 'ask', ...secretFiles } as const;
  return {
    read: secretFiles,
    edit: askedWrites,
    // No answer that a person could give makes a generated command safe.
    bash: 'deny',
    write: askedWrites,
    webfetch: 'ask',
    [BROWSER_SITE]: 'ask',
    [BLENDER_RUN_PYTHON]: 'ask',
    [LIBRARY_FILE_PERMISSION]: 'ask',
    [LOCAL_FILE_UPLOAD_PERMISSION]: 'ask',
    [SPREADSHEET_OVERWRITE_PERMISSION]: 'ask',
    [`${GATEWAY_PREFIX}*`]: 'ask',
  };
}
