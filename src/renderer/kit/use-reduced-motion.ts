import { useMediaQuery } from './use-media-query.ts';

/** Whether the person has asked the system for fewer movements. */
export function useReducedMotion(): boolean {
  return useMediaQuery('(prefers-reduced-motion: reduce)');
}
