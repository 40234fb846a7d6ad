/*
 * Builds the add-ins of Word, Excel and PowerPoint from a fixed table of their registry
 * identities. For each one it works out where the library lies, then hands that over with the
 * application's version, the platform and one shared registry to createOfficeAddin, which does the
 * rest.
 */
import { join } from 'node:path';
import type { Application } from '../../../platform/application/application.ts';
import type { OfficeApplication } from '../../../shared/local-applications.ts';
import { createWindowsRegistry, type WindowsRegistry } from '../windows/windows-registry.ts';
import { type AddinRegistration, createOfficeAddin, type OfficeAddin } from './office-addin.ts';

export type OfficeAddins = Readonly<Record<'word' | OfficeApplication, OfficeAddin>>;

/**
 * The class and program ids end up in people's registries: after a change here, removal would no
 * longer find keys written under the old ones.
 */
const REGISTRATIONS: Readonly<Record<keyof OfficeAddins, AddinRegistration>> = {
  word: {
    program: 'Word',
    classId: '{4B12D162-847C-4A4F-AAA1-DBF516756E89}',
    progId: 'Orvanta.WordDriver',
    installedKeys: null,
  },
  excel: {
    program: 'Excel',
    classId: '{7F3C2A94-6E1D-4B58-9A07-3D5C81E2F6B1}',
    progId: 'Orvanta.ExcelDriver',
    installedKeys: installedKeys('Excel', 'excel.exe'),
  },
  powerpoint: {
    program: 'PowerPoint',
    classId: '{C2A8D15E-40B7-4F36-8E92-61B7D3A04C7F}',
    progId: 'Orvanta.PowerPointDriver',
    installedKeys: installedKeys('PowerPoint', 'powerpnt.exe'),
  },
};

/** Where a build for people has a program's add-in among its resources, and what names one for a development build. */
export const driverLibrary = (name: keyof OfficeAddins) => ({
  path: join(name, `${REGISTRATIONS[name].progId}.dll`),
  override: `ORVANTA_${name.toUpperCase()}_DRIVER_DLL`,
});

interface OfficeAddinsDeps {
  readonly application: Pick<Application, 'packaged' | 'paths' | 'version'>;
  readonly system?: Pick<NodeJS.Process, 'platform' | 'env'>;
  readonly registry?: WindowsRegistry;
}

export function createOfficeAddins(deps: OfficeAddinsDeps): OfficeAddins {
  // The defaults are the real process and registry; tests pass their own.
  const { application, system = process, registry = createWindowsRegistry() } = deps;
  const { packaged, paths, version } = application;

  function addinOf(name: keyof OfficeAddins): OfficeAddin {
    const registration = REGISTRATIONS[name];
    const { path, override } = driverLibrary(name);
    // A packaged build looks only among its resources and ignores the variable. A development
    // build has just the variable; unset or empty it gives null, and the add-in is unavailable.
    const library = packaged ? join(paths.resources, path) : system.env[override] || null;
    return createOfficeAddin(registration, { library, version, platform: system.platform, registry });
  }

  return { word: addinOf('word'), excel: addinOf('excel'), powerpoint: addinOf('powerpoint') };
}

function installedKeys(program: string, executable: string): readonly string[] {
  const appPaths = `Microsoft\\Windows\\CurrentVersion\\App Paths\\${executable}`;
  // A default value in any one of these is enough. For Excel they are its CurVer key and the
  // excel.exe entry under App Paths, in the 64-bit and the 32-bit view.
  return [
    `HKCR\\${program}.Application\\CurVer`,
    `HKLM\\Software\\${appPaths}`,
    `HKLM\\Software\\WOW6432Node\\${appPaths}`,
  ];
}
