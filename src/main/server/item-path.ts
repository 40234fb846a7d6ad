import { pathSegment } from '../../contract/box-requests.ts';

export const CONNECTORS_PATH = '/v1/connectors';
export const THREADS_PATH = '/v1/threads';
export const THREAD_GROUPS_PATH = '/v1/thread-groups';

/** Null for an id that no path can hold: the server has nothing of that name. */
export function itemPath(collection: string, id: string): string | null {
  try {
    return `${collection}/${pathSegment(id)}`;
  } catch {
    return null;
  }
}
