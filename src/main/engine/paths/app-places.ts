import { homedir, tmpdir } from 'node:os';
import { basename } from 'node:path';
import { resolveDeepest } from '../../data-folder/real-place.ts';
import type { EngineDirectories } from '../workspace/engine-directories.ts';
import { type SensitivePlaces, sensitivePlaces } from './sensitive-places.ts';

/** Whose machine it is. */
export interface Person {
  readonly home: string | null;
  /** The temporary folders that the person sees. */
  readonly temp: readonly string[];
  readonly platform: NodeJS.Platform;
  readonly programData: string | null;
}

export function thisPerson(): Person {
  const { platform } = process;
  const temp = platform === 'win32' ? [tmpdir()] : [...new Set([tmpdir(), '/tmp', '/var/tmp'])];
  return {
    home: homedir() || null,
    temp,
    platform,
    programData: (platform === 'win32' && process.env.ProgramData) || null,
  };
}

/** The places that a path is judged by. */
export interface Places extends SensitivePlaces {
  readonly appData: string;
  /** Holds one folder a chat. */
  readonly sandboxes: string;
  readonly engineStorage: readonly string[];
  /** Those parts of it that every chat may read: skills have files of their own. */
  readonly engineReading: readonly string[];
  /** Files that hold the engine's secrets. */
  readonly secretNames: readonly string[];
  readonly temp: readonly string[];
}

export function appPlaces(dataFolder: string, person: Person, engine: EngineDirectories): Places {
  const { data, state, cache, tmp, skills, systemSkills, configFile, pluginFile, browserPluginFile } = engine;
  return {
    appData: dataFolder,
    sandboxes: engine.chats,
    engineStorage: [data, state, cache, tmp, skills, systemSkills],
    engineReading: [skills, systemSkills],
    secretNames: [configFile, pluginFile, browserPluginFile].map((file) => basename(file)),
    temp: person.temp,
    ...sensitivePlaces(person.home, person.platform, person.programData),
  };
}

/** Where they really are at this moment: a link may lead elsewhere a minute later. */
export function realPlaces(places: Places, platform: NodeJS.Platform): Places {
  const real = (path: string) => resolveDeepest(path, platform);
  return {
    appData: real(places.appData),
    sandboxes: real(places.sandboxes),
    engineStorage: places.engineStorage.map(real),
    engineReading: places.engineReading.map(real),
    secretNames: places.secretNames,
    temp: places.temp.map(real),
    secretStores: places.secretStores.map(real),
    launchPoints: places.launchPoints.map(real),
  };
}
