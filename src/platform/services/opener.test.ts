/*
 * Tests the opener with the real Linux system object, but puts a temporary folder first in PATH
 * whose `xdg-open` script writes its arguments to a file. The tests read that file back to see
 * what was handed over.
 */
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createLinux } from '../system/linux.ts';
import { createOpener } from './opener.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'opener-'));
  // Writes one line for each argument, so a path that was split or expanded on its way would give
  // different lines.
  await writeFile(join(folder, 'xdg-open'), `#!/bin/sh\nprintf '%s\\n' "$@" >> ${join(folder, 'opened')}\n`);
  await chmod(join(folder, 'xdg-open'), 0o700);
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH);
  // The file manager is asked over the session's bus first.
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', `unix:path=${join(folder, 'no-bus')}`);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});
/**
 * A missing file means that the script hasn't run, and reads as an empty string.
 */
const opened = () => readFile(join(folder, 'opened'), 'utf8').catch(() => '');

test.skipIf(process.platform === 'win32')('hands over addresses, files and folders as they are', async () => {
  const file = join(folder, 'Смета; rm $(x).txt');
  await writeFile(file, '');
  const opener = createOpener({ system: createLinux() });
  await opener.openAddress('https://example.org/?q=$(id)&x=1');
  await opener.openFile(file);
  await opener.showInFolder(file);
  // The last line is the parent folder: with no bus to reach, `showInFolder` falls back on
  // `xdg-open` with the path's directory.
  expect(await opened()).toBe(`https://example.org/?q=$(id)&x=1\n${file}\n${folder}\n`);
});

// The first three parse as URLs but are of kinds that aren't listed; the last two are no absolute
// URLs, so the parser itself throws.
test.each(['file:///etc/passwd', 'javascript:alert(1)', 'smb://host/share', '--help', ''])(
  'refuses the address "%s"',
  async (address) => {
    await expect(createOpener({ system: createLinux() }).openAddress(address)).rejects.toThrow();
    expect(await opened()).toBe('');
  },
);

test('tells of a missing file', async () => {
  // The error code comes from `stat`, which runs before a program is chosen.
  await expect(createOpener({ system: createLinux() }).openFile(join(folder, 'gone'))).rejects.toThrow('ENOENT');
});
