/*
 * Builds a home with links, a bare repository and some engine folders on disk once, then checks
 * which area, guards and real path come out for many spellings of a path. Each spelling goes
 * through resolveRequested and then labelsOf, for POSIX by way of one helper with shared places.
 * The folders and links must exist before those places are computed, because realPlaces follows
 * links at the moment it is called. The Windows cases use made-up places that are not looked up on
 * disk.
 */
import { mkdirSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../test-engine.ts';
import { engineDirectories } from '../workspace/engine-directories.ts';
import { appPlaces, realPlaces } from './app-places.ts';
import { labelsOf } from './path-labels.ts';
import { resolveRequested } from './resolved-path.ts';

/**
 * The expected paths are built from this root, so it must hold no link itself, or they would
 * differ from the resolved ones.
 */
const root = realpathSync(temporaryFolder());
const home = join(root, 'home');
const data = join(home, '.local/share/orvanta');
const engine = engineDirectories(join(data, 'engine'));
const chat = join(engine.chats, 'c1');
const temp = join(root, 'tmp');
/**
 * Has HEAD and objects, which work/new.git in the table lacks: hooks/post-update gets
 * "started-later" here and no guard there.
 */
const bare = join(home, 'work/site.git');
for (const folder of [chat, engine.tmp, temp, join(home, 'docs'), join(home, '.ssh'), join(bare, 'objects')]) {
  mkdirSync(folder, { recursive: true });
}
writeFileSync(join(bare, 'HEAD'), '');
/**
 * The target is stored as written, and a relative one counts from the link's own folder: "loop" in
 * docs names itself.
 */
const link = (path: string, target: string) => symlinkSync(target, join(home, path));
link('docs/passwords', '/etc/passwd');
link('docs/device', '/dev/null');
link('docs/chats', engine.chats);
link('docs/loop', 'loop');
link('home-link', home);
writeFileSync(join(home, 'docs/link0'), '');
// Each link leads to the one before it, down to the plain file link0. From link40 that takes 40
// hops, just what the resolver allows; link41 takes one too many.
for (let hop = 1; hop <= 41; hop += 1) link(`docs/link${hop}`, `link${hop - 1}`);
symlinkSync(temp, join(root, 'tmp-link'));

/**
 * Names the temporary folder by its link, so that a file below the real folder is labelled "temp"
 * only if realPlaces has followed the link.
 */
const person = { home, temp: [join(root, 'tmp-link')], platform: 'linux', programData: null } as const;
const places = realPlaces(appPlaces(data, person, engine), 'linux');
/**
 * The folder serves twice, as the base of a relative path and as the session folder. Guards come
 * out in the order in which guardsOf lists them, not in the order of the alphabet, and null stands
 * for a path that isn't claimed to be known.
 */
function labelled(path: string, folder: string | null = chat) {
  const { resolvedArea, resolvedGuards, resolvedPath } = labelsOf(
    resolveRequested(path, folder, 'linux', []),
    places,
    folder,
    'linux',
  );
  return [resolvedArea, resolvedGuards.join(' '), resolvedPath ?? null];
}

// A row without a fourth entry expects the path unchanged, or joined to the chat folder if it is
// relative. The home folder itself is "app-data" because the app's data lies below it, and
// "secret-store" because such a store does too.
test.each<[path: string, area: string, guards: string, real?: string]>([
  ['notes.md', 'sandboxes', ''],
  [join(home, 'docs/chats/c1/notes.md'), 'sandboxes', '', join(chat, 'notes.md')],
  [join(engine.skills, 'x/SKILL.md'), 'engine-reading', ''],
  [join(engine.systemSkills, 'x/SKILL.md'), 'engine-reading', ''],
  [join(engine.data, 'storage/message.json'), 'engine-storage', ''],
  [join(data, 'settings.json'), 'app-data', ''],
  [home, 'app-data', 'secret-store'],
  [join(home, 'docs/orvanta-opencode.json'), 'app-data', ''],
  [join(temp, 'x'), 'temp', ''],
  [join(home, 'docs/report.docx'), 'elsewhere', ''],
  [join(home, 'docs/passwords'), 'elsewhere', 'launch-point', '/etc/passwd'],
  [join(home, '.ssh/config'), 'elsewhere', 'launch-point secret-store'],
  [join(home, 'docs/base.KDBX'), 'elsewhere', 'secret-store'],
  [join(home, 'work/.git/hooks/pre-commit'), 'elsewhere', 'launch-point'],
  ['.git/hooks/pre-commit', 'sandboxes', 'engine-input launch-point'],
  [join(home, 'work/.vscode/tasks.json'), 'elsewhere', 'launch-point'],
  [join(home, 'work/.vscode/notes.md'), 'elsewhere', ''],
  [join(home, '.bash_aliases'), 'elsewhere', 'launch-point'],
  [join(home, '.config/sway/config'), 'elsewhere', 'launch-point'],
  ['/usr/local/bin/ls', 'elsewhere', 'launch-point'],
  [join(home, 'Рабочий стол/Отчёт.desktop'), 'elsewhere', 'launch-point'],
  [join(home, 'work/lib/SiteCustomize.py'), 'elsewhere', 'launch-point'],
  ['.mcp.json', 'sandboxes', 'started-later'],
  [join(home, 'work/.claude/settings.json'), 'elsewhere', 'started-later'],
  [join(home, 'work/.pre-commit-config.yaml'), 'elsewhere', 'started-later'],
  [join(bare, 'config'), 'elsewhere', 'started-later'],
  [join(bare, 'hooks/post-update'), 'elsewhere', 'started-later'],
  [join(bare, 'commondir'), 'elsewhere', 'started-later'],
  [join(home, 'work/new.git/HEAD'), 'elsewhere', 'started-later'],
  [join(home, 'work/new.git/hooks/post-update'), 'elsewhere', ''],
  [join(bare, 'description'), 'elsewhere', ''],
  [join(home, 'work/config'), 'elsewhere', ''],
  ['AGENTS.md', 'sandboxes', 'engine-input'],
  [join(home, 'docs/AGENTS.md'), 'elsewhere', ''],
  [`${home}/docs/missing/../x`, 'elsewhere', '', join(home, 'docs/x')],
  // A tool that folds the path by its names reaches what the link names.
  [`${home}/docs/missing/../passwords`, 'elsewhere', 'launch-point', '/etc/passwd'],
  [join(home, 'docs/link40'), 'elsewhere', '', join(home, 'docs/link0')],
  ['missing/../notes.md', 'sandboxes', '', join(chat, 'notes.md')],
  ['../c2/notes.md', 'sandboxes', '', join(engine.chats, 'c2/notes.md')],
])(
  '%s lies in %s and is guarded by "%s"',
  (path, area, guards, real = path.startsWith('/') ? path : join(chat, path)) => {
    expect(labelled(path)).toEqual([area, guards, real]);
  },
);

test.each(['docs/link41', 'docs/loop', 'docs/device', 'home-link/../x', 'home-link/..', 'docs/missing/../chats/../x'])(
  'nothing is claimed about ~/%s, however it is written',
  (path) => {
    // Put together as plain text, since join would fold the ".." away before the resolver could
    // meet it. The three forms are absolute, relative to home, and relative with a harmless detour
    // through docs.
    for (const written of [`${home}/${path}`, path, `./docs/../${path}`]) {
      expect(labelled(written, home)).toEqual(['unverifiable', '', null]);
    }
  },
);

test('a folder that is reached through a link is known within, and not around it', () => {
  const folder = join(home, 'docs/chats/c1');
  // Here "a" is missing, so ".." only leads back to the chat folder, where the walk began.
  expect(labelled('a/../notes.md', folder)).toEqual(['sandboxes', '', join(chat, 'notes.md')]);
  // The second ".." would leave the chat folder, and its parent depends on whether the link or its
  // target is meant.
  expect(labelled('a/../../notes.md', folder)).toEqual(['unverifiable', '', null]);
  expect(labelled('~/notes.md', folder)).toEqual(['unverifiable', '', null]);
});

test('a relative path needs a folder, and without one every instruction file counts', () => {
  expect(labelled('notes.txt', null)).toEqual(['unverifiable', '', null]);
  expect(labelled('/proc/self/root/etc')).toEqual(['unverifiable', '', null]);
  // The same file has no guard in the table above, where the session folder is the chat; with
  // null, or with docs as the session folder, it counts.
  expect(labelled(join(home, 'docs/AGENTS.md'), null)[1]).toBe('engine-input');
  expect(labelled(join(home, 'docs/AGENTS.md'), join(home, 'docs'))[1]).toBe('engine-input');
});

test.each<[path: string, area: string, real?: string, guards?: string]>([
  ['C:notes.txt', 'unverifiable'],
  ['\\\\?\\C:\\Users\\p\\a.txt', 'elsewhere', 'C:\\Users\\p\\a.txt'],
  ['\\\\.\\C:\\x', 'unverifiable'],
  ['\\\\?\\C:\\Users\\..\\x', 'unverifiable'],
  ['C:\\Users\\p\\a.txt:hidden', 'unverifiable'],
  ['C:\\Users\\p\\a.txt.', 'unverifiable'],
  ['C:/Users/P/.SSH/config', 'elsewhere', 'C:\\Users\\P\\.SSH\\config', 'launch-point secret-store'],
  ['\\\\server\\c$\\x', 'admin-share'],
  ['\\\\server\\ADMIN$', 'admin-share'],
  ['\\\\server\\docs\\x', 'network'],
  ['\\\\?\\UNC\\server\\docs\\x', 'network'],
  ['\\\\localhost\\c$\\x', 'elsewhere', 'c:\\x'],
  ['\\\\127.0.0.5\\d$\\x', 'elsewhere', 'd:\\x'],
  ['\\\\DESK\\c$\\x', 'elsewhere', 'c:\\x'],
  ['\\\\localhost\\docs\\x', 'unverifiable'],
])('on Windows, %s is %s', (path, area, real, guards = '') => {
  const windowsPerson = { home: 'C:\\Users\\p', temp: [], platform: 'win32', programData: null } as const;
  const windowsPlaces = appPlaces('C:\\Data', windowsPerson, engineDirectories('C:\\Data\\engine'));
  // "desk" is this machine's own name, compared without case: \\DESK\c$\x therefore becomes c:\x,
  // while the same share on "server" is an "admin-share".
  const resolved = resolveRequested(path, 'C:\\Users\\p', 'win32', ['desk']);
  // A share that was named directly has no resolvedPath, because no local spelling led there; its
  // row leaves the real path out.
  expect(labelsOf(resolved, windowsPlaces, 'C:\\Users\\p', 'win32')).toEqual({
    resolvedArea: area,
    resolvedGuards: guards === '' ? [] : guards.split(' '),
    ...(real && { resolvedPath: real }),
  });
});
