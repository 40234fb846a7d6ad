/**
 * Holds the limits and group colours that the schemas for chats, groups and transcript search
 * import, so that they agree on each value.
 */
export const THREAD_LIST_LIMIT_DEFAULT = 50;
export const THREAD_LIST_LIMIT_MAX = 200;
export const THREAD_LIST_QUERY_MAX = 200;
export const THREAD_BULK_PATCH_MAX = 200;

export const THREAD_GROUP_NAME_MAX = 200;
/** The most groups that a person keeps. */
export const THREAD_GROUPS_MAX = 100;
export const threadGroupColors = ['gray', 'red', 'orange', 'green', 'blue', 'purple'] as const;
export type ThreadGroupColor = (typeof threadGroupColors)[number];

export const TRANSCRIPT_SEARCH_QUERY_MAX = 200;
