import { useSyncExternalStore } from 'react';
import { readClock, subscribeToClock } from '../state/now.ts';
import { relativeTime } from './relative-time.ts';

/** «5 минут назад», for as long as it is shown. */
export const useRelativeTime = (at: number): string =>
  useSyncExternalStore(subscribeToClock, () => relativeTime(at, readClock()));
