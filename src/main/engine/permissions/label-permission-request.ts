import { asJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import { CONNECTOR_CALL_METADATA } from '../../../shared/connector-call.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import { firstText } from '../../../shared/first-text.ts';
import { resolveDeepest } from '../../data-folder/real-place.ts';
import { type Places, realPlaces } from '../paths/app-places.ts';
import { labelsOf, within } from '../paths/path-labels.ts';
import { behindDrive, resolveRequested, windowsPathOf } from '../paths/resolved-path.ts';

/** What the machine must tell so that a path can be judged. */
export interface PathKnowledge {
  readonly places: Places;
  readonly platform: NodeJS.Platform;
  /** Every name of this machine. */
  readonly hostNames: () => readonly string[];
  /** How far paths of other machines may be followed; they aren't without it. */
  readonly shares?: {
    readonly granted: () => readonly string[];
    resolve(path: string): Promise<string | null>;
  };
}

/**
 * The metadata of a permission request, labelled with where its path really leads: whoever decides on the request must
 * know. Only what lies on another machine has to be waited for.
 */
export function labelPermissionRequest(event: EngineEvent, knowledge: PathKnowledge): JsonObject | Promise<JsonObject> {
  const request = readRequest(event);
  const labelled = withLabels(request, labelsOfRequest(request, knowledge));
  return followGrantedShare(request, labelled, knowledge) ?? labelled;
}

interface PathRequest {
  readonly metadata: JsonObject;
  /** The path as the engine spelled it. */
  readonly target: string | null;
  readonly folder: string | null;
}

function readRequest({ properties, directory }: EngineEvent): PathRequest {
  const metadata = asJsonObject(properties.metadata);
  return {
    metadata,
    target: firstText(metadata.filepath, metadata.filePath),
    folder: firstText(metadata.directory, directory),
  };
}

function labelsOfRequest({ target, folder }: PathRequest, { places, platform, hostNames }: PathKnowledge): JsonObject {
  const resolvedDirectory = folder === null ? null : resolveDeepest(folder, platform);
  const resolved = target === null ? null : resolveRequested(target, folder, platform, namesOn(platform, hostNames));
  return {
    ...(resolvedDirectory !== null && { resolvedDirectory }),
    ...(resolved && labelsOf(resolved, realPlaces(places, platform), resolvedDirectory, platform)),
  };
}

/** Labels of the engine's own would decide in place of ours. */
function withLabels({ metadata }: PathRequest, labels: JsonObject): JsonObject {
  const told = Object.entries(metadata).filter(([name]) => !OUR_LABELS.has(name));
  return { ...Object.fromEntries(told), ...labels };
}

const OUR_LABELS: ReadonlySet<string> = new Set([
  ...['resolvedPath', 'resolvedArea', 'resolvedGuards', 'resolvedDirectory', 'resolvedDeed', 'resolvedAddress'],
  ...['repeatedCall', CONNECTOR_CALL_METADATA],
]);

/**
 * A file of another machine gets its real path when it lies in a folder that the person has given to a chat. A machine
 * that nobody has named is never asked: the question alone could tell it who sits here.
 */
function followGrantedShare(
  { target }: PathRequest,
  labelled: JsonObject,
  { places, platform, hostNames, shares }: PathKnowledge,
): Promise<JsonObject> | null {
  if (platform !== 'win32' || !shares || target === null) return null;
  if (labelled.resolvedArea !== 'network' || labelled.resolvedPath !== undefined) return null;
  const names = hostNames();
  const spelled = windowsPathOf(target, names);
  if (spelled.kind !== 'network') return null;
  const isGranted = shares
    .granted()
    .some((folder) => folder.startsWith('\\\\') && within(spelled.path, folder, platform));
  if (!isGranted) return null;
  return shares.resolve(spelled.path).then((real) => {
    if (real === null) return labelled;
    const folder = typeof labelled.resolvedDirectory === 'string' ? labelled.resolvedDirectory : null;
    return { ...labelled, ...labelsOf(behindDrive(real, names), realPlaces(places, platform), folder, platform) };
  });
}

const namesOn = (platform: NodeJS.Platform, hostNames: () => readonly string[]) =>
  platform === 'win32' ? hostNames() : [];
