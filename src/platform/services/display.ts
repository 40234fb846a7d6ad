import type { System } from '../system/system.ts';

export interface Display {
  /** The main display without panels and docks, in page pixels. */
  workArea(): Promise<{ width: number; height: number }>;
}

/** A small notebook's, for systems that don't say. */
const USUAL_WORK_AREA = { width: 1280, height: 800 };

export function createDisplay({ system }: { system: Pick<System, 'workArea'> }): Display {
  return { workArea: async () => (await system.workArea()) ?? USUAL_WORK_AREA };
}
