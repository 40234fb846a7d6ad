import type { Desktop } from '../../platform/desktop.ts';
import type { EmptyWindow } from '../../platform/window.ts';
import { WINDOW_PALETTE } from './title-strip.ts';

const SMALLEST = { width: 1280, height: 800 };
const SHARE_OF_WORK_AREA = 0.8;

export interface WorkArea {
  readonly width: number;
  readonly height: number;
}

/** The program's window as it looks until its page is there. */
export function emptyWindow({ theme }: Pick<Desktop, 'theme'>, workArea: WorkArea): EmptyWindow {
  return {
    title: 'Orvanta',
    width: windowSide(workArea.width, SMALLEST.width),
    height: windowSide(workArea.height, SMALLEST.height),
    background: WINDOW_PALETTE[theme.dark ? 'dark' : 'light'].background,
  };
}

function windowSide(available: number, smallest: number): number {
  return Math.min(available, Math.max(smallest, Math.round(SHARE_OF_WORK_AREA * available)));
}
