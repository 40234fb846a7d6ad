import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { launch } from '../run-program.ts';
import type { SessionBus } from './dbus/session-bus.ts';

const FILE_MANAGER = {
  destination: 'org.freedesktop.FileManager1',
  path: '/org/freedesktop/FileManager1',
  interface: 'org.freedesktop.FileManager1',
};

/** Folders go to the file manager by name, since `xdg-open` may hand them to an editor; it serves where none answers. */
export function createFileManager(connect: () => Promise<SessionBus>) {
  const ask = async (member: 'ShowFolders' | 'ShowItems', path: string) => {
    const bus = await connect();
    await bus.call(FILE_MANAGER, member, 'ass', [[pathToFileURL(path).href], '']);
  };
  return {
    showFolder: (folder: string) => ask('ShowFolders', folder).catch(() => launch('xdg-open', [folder])),
    showInFolder: (path: string) => ask('ShowItems', path).catch(() => launch('xdg-open', [dirname(path)])),
  };
}
