/**
 * Lists the sort keys and directions of the chat list, with types derived from the values.
 */
export const threadListSorts = ['last_turn', 'created', 'title'] as const;
export type ThreadListSort = (typeof threadListSorts)[number];

export const sortDirections = ['asc', 'desc'] as const;
export type SortDirection = (typeof sortDirections)[number];
