import { isEngineInstructionFile, isEngineRuleDirectory, isEngineRuleFile } from '../../contract/guarded-names.ts';

/** Where a path is taken apart. */
type Reading = RegExp;
const PLAIN: Reading = /\//;
/** Only Windows knows this one; elsewhere a backslash is part of a name. */
const WINDOWS: Reading = /[/\\]/;

export function isAbsolute(path: string): boolean {
  return /^[/\\]/.test(path) || isWindowsPath(path);
}

function isWindowsPath(path: string): boolean {
  return /^(?:\\\\|[a-z]:[/\\])/i.test(path);
}

function segmentsOf(path: string, reading: Reading): readonly string[] {
  const segments: string[] = [];
  for (const piece of path.split(reading)) {
    if (piece === '..') segments.pop();
    else if (piece !== '' && piece !== '.') segments.push(piece);
  }
  return segments;
}

/** A relative target counts from the directory. */
export function isWithinDirectory(directory: string, target: string): boolean {
  return isWithin(directory, target, isWindowsPath(directory) ? WINDOWS : PLAIN);
}

function isWithin(directory: string, target: string, reading: Reading): boolean {
  const isSame = isWindowsPath(directory) ? isSameOnWindows : Object.is;
  const home = segmentsOf(directory, reading);
  const place = segmentsOf(isAbsolute(target) ? target : `${directory}/${target}`, reading);
  return place.length >= home.length && home.every((segment, index) => isSame(segment, place[index]!));
}

const isSameOnWindows = (one: string, other: string) =>
  one.toLowerCase() === other.toLowerCase() && one.toUpperCase() === other.toUpperCase();

// Whatever may be a guarded file is one: a single reading that says so is enough.
const inAnyReading = (isGuarded: (reading: Reading) => boolean) => [PLAIN, WINDOWS].some(isGuarded);

export function isEngineConfigPath(target: string): boolean {
  return inAnyReading((reading) => {
    const segments = segmentsOf(target, reading);
    return segments.some(isEngineRuleDirectory) || isEngineRuleFile(segments.at(-1) ?? '');
  });
}

/** A file that the engine would take for its instructions, in the chat's own folder. */
export function isSandboxInstruction(sandbox: string, target: string): boolean {
  if (!isAbsolute(sandbox)) return false;
  return inAnyReading(
    (reading) =>
      isEngineInstructionFile(segmentsOf(target, reading).at(-1) ?? '') && isWithin(sandbox, target, reading),
  );
}
