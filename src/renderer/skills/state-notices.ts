import type { StateNotice } from '../../shared/state-notice.ts';
import { createObservable, useSelected } from '../state/observable.ts';

const KEEPS_A_TRACE: readonly StateNotice['kind'][] = ['groups-left', 'groups-joined', 'skills-gone'];

/** What has changed in the skills of the person without their doing, until they have read it. */
const kept = createObservable<{ readonly notices: readonly StateNotice[] }>({ notices: [] });

export function keepStateNotice(notice: StateNotice): void {
  if (KEEPS_A_TRACE.includes(notice.kind)) kept.set({ notices: [...kept.state.notices, notice] });
}

export const dropStateNotice = (notice: StateNotice) =>
  kept.set({ notices: kept.state.notices.filter((other) => other !== notice) });

export const useKeptStateNotices = () => useSelected(kept, ({ notices }) => notices);
