import { BLENDER_ADDON_MAKER } from '../../../shared/local-applications.ts';
import support from './blender-support.py?raw';

/** Code that leaves in `result` what a function of the support code answers. */
export const blenderCall = (expression: string) =>
  `MAKER = ${JSON.stringify(BLENDER_ADDON_MAKER)}\n${support}\nresult = ${expression}\n`;
