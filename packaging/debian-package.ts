import { createHash } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, mkdtemp, readdir, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join, relative } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { OLDEST_CHROMIUM } from '../src/platform/application/application.ts';
import { OF_ROOT } from './archive.ts';
import type { DrawnIcon } from './draw-icons.ts';
import { run } from './run.ts';

interface DebianPackage {
  /** The folder that is installed. */
  readonly folder: string;
  readonly version: string;
  readonly icons: readonly DrawnIcon[];
}

const ARCHITECTURES: Partial<Record<NodeJS.Architecture, string>> = { x64: 'amd64', arm64: 'arm64' };
const PLACE = 'opt/orvanta';

/** The oldest that draws its windows; the rest is what Node is linked to. */
const BROWSERS = ['chromium', 'google-chrome-stable', 'microsoft-edge-stable', 'chromium-browser'];
const DEPENDS = [
  BROWSERS.map((name) => `${name} (>= ${OLDEST_CHROMIUM})`).join(' | '),
  'xdg-utils',
  'libc6 (>= 2.28)',
  'libstdc++6 (>= 8)',
  'libgcc-s1 | libgcc1',
];
/** A sign-in is kept by a keyring; the browser's own menus speak Russian by its translations. */
const RECOMMENDS = [
  'gnome-keyring | kwalletmanager | keepassxc',
  'chromium-l10n',
  // Chromium starts by its help where the system keeps people from namespaces of their own.
  'chromium-sandbox',
  // Without one, a double click on a file attaches nothing.
  'xdg-desktop-portal-gtk | xdg-desktop-portal-backend',
  'wl-clipboard',
  'xclip',
];

/**
 * Wayland knows a window by the name of its menu entry alone, and Chromium makes that of the window's first address. X11
 * has the class.
 */
const MENU_ENTRY_NAME = 'chrome-_text_html,_title_Orvanta__title__body_id=-Default.desktop';
const MENU_ENTRY = `[Desktop Entry]
Type=Application
Name=Orvanta
GenericName=Рабочий ассистент
Comment=Чат с ассистентом, который работает с вашими документами
Exec=orvanta
Icon=orvanta
Categories=Office;
StartupWMClass=Orvanta
`;

/** A package for Debian and its kin, which puts the program into the menu and goes without a trace. */
export async function packForDebian({ folder, version, icons }: DebianPackage): Promise<string> {
  const architecture = ARCHITECTURES[process.arch];
  if (!architecture) throw new Error(`Debian has no name for ${process.arch}`);
  const parts = await mkdtemp(join(tmpdir(), 'orvanta-debian-'));
  try {
    const system = join(parts, 'system');
    const write = async (path: string, content: string | Uint8Array) => {
      await mkdir(dirname(join(system, path)), { recursive: true });
      await writeFile(join(system, path), content);
    };
    await mkdir(join(system, dirname(PLACE)), { recursive: true });
    await write(`usr/share/applications/${MENU_ENTRY_NAME}`, MENU_ENTRY);
    for (const { size, png } of icons) {
      await write(`usr/share/icons/hicolor/${size}x${size}/apps/orvanta.png`, png);
    }
    await write('usr/share/doc/orvanta/copyright', `The licences of all that this holds lie in /${PLACE}/licences.\n`);
    await mkdir(join(system, 'usr/bin'));
    await symlink(`/${PLACE}/orvanta`, join(system, 'usr/bin/orvanta'));

    const data = join(parts, 'data.tar.gz');
    const inPlace = `--transform=flags=r;s,^${basename(folder)},./${PLACE},`;
    const [size] = (await run('du', ['-sk', folder])).split('\t');
    await run('tar', ['-czf', data, ...OF_ROOT, inPlace, '-C', system, '.', '-C', dirname(folder), basename(folder)]);

    const control = join(parts, 'control');
    await writeFile(control, controlFile({ version, architecture, size: size ?? '' }));
    const sums = [...(await sumsIn(system, '')), ...(await sumsIn(folder, PLACE))];
    await writeFile(join(parts, 'md5sums'), sums.join(''));
    await run('tar', ['-czf', `${control}.tar.gz`, ...OF_ROOT, '-C', parts, './control', './md5sums']);
    await writeFile(join(parts, 'debian-binary'), '2.0\n');

    const file = join(dirname(folder), `orvanta_${version}_${architecture}.deb`);
    await joinParts(file, [join(parts, 'debian-binary'), `${control}.tar.gz`, data]);
    return file;
  } finally {
    await rm(parts, { recursive: true, force: true });
  }
}

function controlFile({ version, architecture, size }: Record<'version' | 'architecture' | 'size', string>): string {
  return `Package: orvanta
Version: ${version}
Architecture: ${architecture}
Installed-Size: ${size}
Maintainer: Orvanta
Section: editors
Priority: optional
Depends: ${DEPENDS.join(', ')}
Recommends: ${RECOMMENDS.join(', ')}
Description: work assistant that reads and edits your documents
 A chat in which an agent works with documents, answers with dashboards and
 reads web pages. Its interface is in Russian.
`;
}

/** A line for each file, by which the system finds those that have changed since. */
async function sumsIn(folder: string, place: string): Promise<readonly string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
  return Promise.all(
    files.map(async (file) => {
      const digest = createHash('md5');
      await pipeline(createReadStream(file), digest);
      return `${digest.digest('hex')}  ${join(place, relative(folder, file))}\n`;
    }),
  );
}

/** As `ar` does it, which not every system has that can make the rest. */
async function joinParts(file: string, parts: readonly string[]): Promise<void> {
  await writeFile(file, '!<arch>\n');
  for (const part of parts) {
    const { size } = await stat(part);
    const fields = [basename(part).padEnd(16), '0'.padEnd(12), '0'.padEnd(6), '0'.padEnd(6), '100644'.padEnd(8)];
    const append = () => createWriteStream(file, { flags: 'a' });
    await pipeline([`${fields.join('')}${String(size).padEnd(10)}\`\n`], append());
    await pipeline(createReadStream(part), append());
    if (size % 2 === 1) await pipeline(['\n'], append());
  }
}
