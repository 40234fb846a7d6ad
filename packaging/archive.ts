import { basename, dirname } from 'node:path';
import { run } from './run.ts';

/** Nobody's of those who build: whoever unpacks it as root gets files that only root may change. */
export const OF_ROOT =
  process.platform === 'linux' ? ['--owner=root:0', '--group=root:0', '--mode=u+w,go=rX', '--sort=name'] : [];

/** Packs a folder, as people of its system expect it. */
export async function packArchive(folder: string): Promise<string> {
  const windows = process.platform === 'win32';
  const archive = `${folder}${windows ? '.zip' : '.tar.gz'}`;
  const form = windows ? ['-a', '-cf'] : ['-czf'];
  await run('tar', [...form, archive, ...OF_ROOT, '-C', dirname(folder), basename(folder)]);
  return archive;
}
