import { sep } from 'node:path';
import { resolveDeepest } from '../engine/paths/resolve-deepest.ts';

/** Whether the folder is one that the application made for a chat, whatever links lead there. */
export function isSandbox(chatsRoot: string, directory: string): boolean {
  return realPath(directory).startsWith(realPath(chatsRoot) + sep);
}

function realPath(path: string): string {
  const real = resolveDeepest(path);
  return process.platform === 'win32' ? real.toLowerCase() : real;
}
