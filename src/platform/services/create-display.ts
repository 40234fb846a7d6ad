import type { System } from '../system/system.ts';
import type { Display } from './display.ts';

/** A small notebook's, for systems that don't say. */
const USUAL_WORK_AREA = { width: 1280, height: 800 };

export function createDisplay({ system }: { system: Pick<System, 'workArea'> }): Display {
  return { workArea: async () => (await system.workArea()) ?? USUAL_WORK_AREA };
}
