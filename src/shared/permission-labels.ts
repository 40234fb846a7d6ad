import type { JsonObject } from '../contract/json-object.ts';

/** Where the path of a permission request really leads. Of the engine's storage, `engine-reading` is what the chat may read. */
export const PERMISSION_AREAS = [
  'sandboxes',
  'engine-storage',
  'engine-reading',
  'app-data',
  'temp',
  'elsewhere',
  'network',
  'unverifiable',
  'admin-share',
] as const;
export type PermissionArea = (typeof PERMISSION_AREAS)[number];

/**
 * What makes a path more than a document: instructions for the agent, a thing that starts by itself or that another program
 * starts later, a secret.
 */
export const PERMISSION_GUARDS = ['engine-input', 'launch-point', 'started-later', 'secret-store'] as const;
export type PermissionGuard = (typeof PERMISSION_GUARDS)[number];

/** What the tool call behind a question does. */
export const FILE_DEEDS = ['read', 'create', 'change', 'replace', 'search'] as const;
export type FileDeed = (typeof FILE_DEEDS)[number];

/** Whether an address of the internet may be asked for: `closed` leads into this computer, `unknown` got no answer. */
export const ADDRESS_REACHES = ['open', 'closed', 'unknown'] as const;
export type AddressReach = (typeof ADDRESS_REACHES)[number];

/** The call that the engine asks about because it repeats itself: `repeatedCall` of the metadata, unless it is a connector's. */
export interface RepeatedCall {
  /** As the engine names the tool. */
  readonly tool: string;
  readonly input: JsonObject;
}

/** Why a yes is given back when its file isn't what the person was told of any more. */
export const FILE_CHANGED = 'file_changed';
