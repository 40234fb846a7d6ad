import type { Preventable } from '../listeners.ts';

/** Asks everybody, and tells whether nobody has prevented it. */
export function isAllowed(ask: (request: Preventable) => void): boolean {
  let allowed = true;
  ask({
    prevent() {
      allowed = false;
    },
  });
  return allowed;
}
