import { randomBytes } from 'node:crypto';

let last = 0;

/** Ids of one kind sort in the order in which they were made. */
export function identifier(kind: 'ses' | 'msg' | 'prt' | 'evt' | 'per' | 'que' | 'cal'): string {
  last = Math.max(last + 1, Date.now() * 1000);
  return `${kind}_${last.toString(36)}${randomBytes(6).toString('hex')}`;
}
