/*
 * Tests the add-ins through the real registry wrapper, with only reg.exe replaced by a function
 * over a map in memory. openWindows seeds that map, puts an empty Excel library in a temporary
 * folder and hands out the add-ins along with the map, the recorded changes and a table of faults.
 * A test then acts on an add-in and checks both the state it reports and the exact commands that
 * reached the registry. Add-ins built later by addinsOf share the same map, which is how an update
 * of the application is played.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../../platform/fake/fake-desktop.ts';
import { createWindowsRegistry } from '../windows/windows-registry.ts';
import { createOfficeAddins } from './office-addins.ts';

const ADDIN = 'HKCU\\Software\\Microsoft\\Office\\Excel\\Addins\\Orvanta.ExcelDriver';
const CURRENT_VERSION = 'HKCR\\Excel.Application\\CurVer';
const POLICY = 'HKCU\\Software\\Policies\\Microsoft\\Office\\16.0\\Excel\\Security';

/** The registry of a Russian Windows, behind the arguments and the printed answers of its reg.exe. */
function openWindows(installed: object = { [CURRENT_VERSION]: { '': 'Excel.Application.16' } }) {
  // From key to its values by name, with the default value under the empty name. Numbers are held
  // as reg.exe prints them, such as 0x3.
  const values = new Map(Object.entries<Record<string, string>>(installed as never));
  const calls: string[][] = [];
  const refused = () => Object.assign(new Error('ОШИБКА: Не удается найти указанный раздел'), { code: 1 });
  const faults = new Map<string, Error>();

  async function reg(args: readonly string[]): Promise<string> {
    const [verb = '', key = ''] = args;
    // A fault is thrown before the command is recorded or carried out, so the map stays as it was.
    const fault = faults.get(verb);
    if (fault) throw fault;
    const after = (flag: string) => (args.includes(flag) ? args[args.indexOf(flag) + 1] : undefined);
    const name = after('/v') ?? '';
    if (verb === 'query') {
      const data = values.get(key)?.[name];
      // A key that exists but has no default value still answers, with a placeholder in place of
      // the data. A missing key or a missing named value is refused.
      if (data === undefined && !(values.has(key) && name === '')) throw refused();
      const type = /^0x/.test(data ?? '') ? 'REG_DWORD' : 'REG_SZ';
      const shown = data ?? '(значение не присвоено)';
      return `\r\n${key}\r\n    ${name || '(по умолчанию)'}    ${type}    ${shown}\r\n\r\n`;
    }
    // Queries have returned by now, so only additions and removals are recorded: an empty list
    // proves that the registry wasn't changed.
    calls.push([...args]);
    if (verb === 'add') {
      const data = after('/t') === 'REG_DWORD' ? `0x${Number(after('/d')).toString(16)}` : after('/d')!;
      values.set(key, { ...values.get(key), [name]: data });
      return 'Операция успешно завершена.\r\n';
    }
    // Removal takes the subkeys too. The backslash in the prefix keeps a neighbour whose name
    // merely begins the same way.
    const below = [...values.keys()].filter((known) => known === key || known.startsWith(`${key}\\`));
    if (below.length === 0) throw refused();
    for (const gone of below) values.delete(gone);
    return 'Операция успешно завершена.\r\n';
  }

  // The path has a space and Cyrillic letters, so the tests also cover such an installation
  // folder.
  const resources = join(mkdtempSync(join(tmpdir(), 'office-')), 'Мои программы');
  const library = join(resources, 'excel', 'Orvanta.ExcelDriver.dll');
  mkdirSync(dirname(library), { recursive: true });
  // Only Excel gets a file; a later test relies on Word having none.
  writeFileSync(library, '');
  const addinsOf = (version: string, platform: NodeJS.Platform = 'win32') => {
    const { application } = createFakeDesktop({ folder: resources, packaged: true });
    const registry = createWindowsRegistry(reg);
    return createOfficeAddins({ application: { ...application, version }, system: { platform, env: {} }, registry });
  };
  return { ...addinsOf('1.2.3-rc.4'), addinsOf, values, calls, library, faults };
}

test('switched on, the add-in is registered for both kinds of Office; switched off, nothing of it is left', async () => {
  const { excel, calls, library, values } = openWindows();
  expect(await excel.status()).toMatchObject({ state: 'off', registered: false });
  expect(await excel.setEnabled(true)).toMatchObject({ state: 'on', registered: true });
  const classId = '{7F3C2A94-6E1D-4B58-9A07-3D5C81E2F6B1}';
  const assembly = 'Orvanta.ExcelDriver, Version=1.2.3.0, Culture=neutral, PublicKeyToken=null';
  const text = (key: string, name: string | null, data: string) => [
    'add',
    key,
    ...(name ? ['/v', name] : ['/ve']),
    '/t',
    'REG_SZ',
    '/d',
    data,
    '/f',
  ];
  const classCalls = ['HKCU\\Software\\Classes\\', 'HKCU\\Software\\Classes\\Wow6432Node\\'].flatMap((view) => {
    const key = `${view}CLSID\\${classId}`;
    return [
      text(key, null, 'Orvanta.ExcelDriver'),
      text(`${key}\\ProgId`, null, 'Orvanta.ExcelDriver'),
      text(`${key}\\InprocServer32`, null, 'mscoree.dll'),
      text(`${key}\\InprocServer32`, 'ThreadingModel', 'Both'),
      text(`${key}\\InprocServer32`, 'Class', 'Orvanta.ExcelDriver.AddIn'),
      text(`${key}\\InprocServer32`, 'Assembly', assembly),
      text(`${key}\\InprocServer32`, 'RuntimeVersion', 'v4.0.30319'),
      text(`${key}\\InprocServer32`, 'CodeBase', `file:///${library}`),
    ];
  });
  // The order is checked as well: classes first, then the add-in's own key, with the stamp at the
  // end.
  expect(calls).toEqual([
    ...classCalls,
    text('HKCU\\Software\\Classes\\Orvanta.ExcelDriver\\CLSID', null, classId),
    text(ADDIN, 'FriendlyName', 'Orvanta'),
    text(ADDIN, 'Description', 'Ассистент Orvanta'),
    ['add', ADDIN, '/v', 'LoadBehavior', '/t', 'REG_DWORD', '/d', '3', '/f'],
    text(ADDIN, 'OrvantaRegistration', expect.stringMatching(/^[\da-f]{32}$/)),
  ]);

  expect(await excel.setEnabled(false)).toMatchObject({ state: 'off', registered: false });
  // Just the seeded key of Excel itself is left, so the subkeys are gone too.
  expect([...values.keys()]).toEqual([CURRENT_VERSION]);
});

test('a newer version registers itself anew, and leaves off what Excel has switched off', async () => {
  const { excel, addinsOf, values, calls } = openWindows();
  // Nothing is enabled yet, so a refresh must not register anything.
  await addinsOf('1.2.4').excel.refresh();
  expect(calls).toEqual([]);
  await excel.setEnabled(true);
  // Plays Excel switching the add-in off: any number but 3 would do.
  values.set(ADDIN, { ...values.get(ADDIN), LoadBehavior: '0x2' });
  expect(await excel.status()).toMatchObject({ state: 'disabled_by_word', registered: true });
  calls.length = 0;
  // The same version and file give the same stamp, so nothing is written.
  await excel.refresh();
  expect(calls).toEqual([]);
  // The new version changes the stamp and forces a registration, while the 0x2 must outlive it.
  await addinsOf('1.2.4').excel.refresh();
  expect(calls.flat().join(' ')).toContain('Version=1.2.4.0');
  expect(values.get(ADDIN)?.LoadBehavior).toBe('0x2');
});

test.each([
  ['nothing of Excel', {}, 'not_installed'],
  ['a key of Excel without its value', { [CURRENT_VERSION]: {} }, 'not_installed'],
  [
    'a rule for signed ones',
    { [CURRENT_VERSION]: { '': 'x' }, [POLICY]: { RequireAddinSig: '0x1' } },
    'blocked_by_policy',
  ],
])('with %s in the registry nothing is registered', async (_, registry, state) => {
  const { excel, calls } = openWindows(registry);
  expect(await excel.setEnabled(true)).toMatchObject({ state, registered: false });
  expect(calls).toEqual([]);
});

test('an add-in without its file, and any on another system, can not be had', async () => {
  const { word, addinsOf, calls } = openWindows();
  // The missing file is noticed before the state is worked out, so the message speaks of the file
  // and not of the program.
  const lost = { state: 'unavailable', message: 'Файлы надстройки Word не найдены. Переустановите Orvanta.' };
  expect(await word.setEnabled(true)).toMatchObject(lost);
  expect(await addinsOf('1.2.3', 'linux').excel.setEnabled(true)).toMatchObject({ state: 'unavailable' });
  expect(calls).toEqual([]);
});

test('a registry that gives no answer, or keeps what was to go, is told as a failure', async () => {
  const { excel, faults } = openWindows();
  await excel.setEnabled(true);
  // The refused removal doesn't surface by itself; the add-in notices on reading back that its key
  // is still there.
  faults.set('delete', Object.assign(new Error('Отказано в доступе.'), { code: 1 }));
  await expect(excel.setEnabled(false)).rejects.toThrow('still registered');
  // A query that was killed has no exit code. It must reach the caller as an error and not pass
  // for a missing value, which would read as off.
  faults.set('query', Object.assign(new Error('Timed out'), { code: null, killed: true }));
  await expect(excel.status()).rejects.toThrow('Timed out');
});
