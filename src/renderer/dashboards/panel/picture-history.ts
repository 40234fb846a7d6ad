import type { Bridge } from '../../../bridge/bridge.ts';
import type { ArtifactVersionView } from '../../../contract/artifacts.ts';
import { refusalOf } from '../../page-bridge.ts';
import { createObservable, type Observable } from '../../state/observable.ts';
import { shownSpec } from '../view/shown-dashboard.ts';
import type { Picture } from './shelf.ts';

const OFFLINE_RETRY_MS = 15_000;

/** A version of a dashboard as it can be drawn. */
export interface ShownSource extends Partial<Pick<ArtifactVersionView, 'records' | 'refresh' | 'origins' | 'parts'>> {
  readonly kind: 'shown';
  readonly spec: unknown;
  /** The server doesn't have it, or can't be asked. */
  readonly unsaved: boolean;
  /** As this device has kept it. */
  readonly offline?: true;
}

export type PictureSource =
  ShownSource | { readonly kind: 'loading' } | { readonly kind: 'missing'; readonly reason: string };

export interface HistoryState {
  /** Of the version that the panel was opened with. */
  readonly base: PictureSource;
  /** Another one that the person looks at. */
  readonly viewed: { readonly version: number; readonly source: ShownSource } | null;
  /** All versions that the server has, upwards; null until it has told. */
  readonly listed: readonly number[] | null;
  /** The server couldn't be asked the last time. */
  readonly offline: boolean;
  /** The version that is being read. */
  readonly awaited: number | null;
}

/** One dashboard with all its versions, of which one is shown. */
export interface PictureHistory extends Observable<HistoryState> {
  readonly picture: Picture;
  /** Why that version can't be shown; null when it is. */
  go(version: number): Promise<string | null>;
  /** Learns of the versions up to one that the server has named. */
  notice(newest: number): void;
  /** Reads what is missing, and goes on trying. Gives back what ends it. */
  follow(): () => void;
}

type VersionReader = Pick<Bridge['chat'], 'artifactVersion' | 'artifactVersions'>;

export function createPictureHistory(picture: Picture, chat: VersionReader): PictureHistory {
  const { artifactId, version: own, saved } = picture;
  const isSaved = saved === true;
  const history = createObservable<HistoryState>({
    base: isSaved ? { kind: 'loading' } : { kind: 'shown', spec: picture.spec, unsaved: saved === false },
    ...{ viewed: null, listed: null, offline: false, awaited: null },
  });

  async function read(version: number): Promise<PictureSource> {
    const answer = await chat.artifactVersion({ artifactId, version }).catch(() => UNREACHABLE);
    if (!answer.ok) return { kind: 'missing', reason: answer.reason };
    const { spec, records, refresh, origins, parts } = answer.value;
    return {
      ...{ kind: 'shown', spec, unsaved: false, refresh: refresh ?? null },
      ...(records && { records }),
      ...(origins && { origins }),
      ...(parts && { parts }),
      ...(answer.offline && { offline: true }),
    };
  }

  async function readBase() {
    const { base } = history.state;
    if (!isUnreached(base)) return;
    const found = await read(own);
    const isLost = found.kind === 'missing' && found.reason === 'unreachable';
    // Without what the server computes, the chat's own text of it can't be drawn.
    const isInChat = isLost && shownSpec(picture.spec).ok;
    const source: PictureSource = isInChat ? { kind: 'shown', spec: picture.spec, unsaved: true } : found;
    // What is on the screen stays there until there is something better.
    if (base.kind === 'loading' || !isUnreached(source)) history.set({ base: withKnownSpec(source, base) });
  }

  async function readViewed() {
    const { viewed } = history.state;
    if (!viewed?.source.offline) return;
    const source = await read(viewed.version);
    if (source.kind === 'shown' && !source.offline && history.state.viewed === viewed) {
      history.set({ viewed: { ...viewed, source: withKnownSpec(source, viewed.source) } });
    }
  }

  async function readList(newest = own) {
    const { listed, offline } = history.state;
    if (listed && !offline && newest <= Math.max(...listed)) return;
    const answer = await chat.artifactVersions(artifactId).catch(refusalOf);
    if (answer.ok) history.set({ listed: ordered([own, ...answer.value.map(({ n }) => n)]), offline: false });
    else history.set({ offline: true });
  }

  return Object.assign(history, {
    picture,
    async go(version: number) {
      if (version === own) {
        history.set({ viewed: null, awaited: null });
        return null;
      }
      if (history.state.awaited !== null) return null;
      history.set({ awaited: version });
      const source = await read(version);
      // The person went back meanwhile.
      if (history.state.awaited !== version || source.kind === 'loading') return null;
      const listed = history.state.listed ?? [own];
      if (source.kind === 'shown') {
        history.set({ viewed: { version, source }, listed: ordered([...listed, version]), awaited: null });
        return null;
      }
      if (source.reason === 'not_found')
        history.set({ listed: listed.filter((known) => known !== version), awaited: null });
      else history.set({ offline: true, awaited: null });
      return source.reason;
    },
    notice(newest: number) {
      if (history.state.listed) void readList(newest);
    },
    follow() {
      if (!isSaved) return () => {};
      let isReading = false;
      const catchUp = async () => {
        if (isReading) return;
        isReading = true;
        await Promise.all([readBase(), readViewed(), readList()]);
        isReading = false;
      };
      void catchUp();
      const timer = setInterval(() => void catchUp(), OFFLINE_RETRY_MS);
      return () => clearInterval(timer);
    },
  });
}

/** What the reader has opened and chosen in a dashboard lasts as long as its spec is the same object. */
function withKnownSpec<Source extends PictureSource>(source: Source, known: PictureSource): Source {
  const isSame =
    source.kind === 'shown' && known.kind === 'shown' && JSON.stringify(source.spec) === JSON.stringify(known.spec);
  return isSame ? { ...source, spec: known.spec } : source;
}

const UNREACHABLE = { ok: false, reason: 'unreachable' } as const;

const ordered = (versions: readonly number[]) => [...new Set(versions)].sort((one, other) => one - other);

/** It may be had later, or in full. */
function isUnreached(source: PictureSource): boolean {
  if (source.kind === 'shown') return source.offline === true || source.unsaved;
  return source.kind === 'loading' || source.reason === 'unreachable';
}

/** Which versions one can go to from the one that is shown. */
export interface VersionSteps {
  readonly state: 'offline' | 'busy' | 'loading' | 'ready';
  /** The one that the panel was opened with. */
  readonly latest: number;
  readonly total: number | null;
  readonly back: number | null;
  readonly forward: number | null;
}

/** Null for a dashboard that the server doesn't have: there are no others. */
export function versionSteps({ version, saved }: Pick<Picture, 'version' | 'saved'>, at: HistoryState) {
  if (saved !== true) return null;
  const { base, viewed, listed, offline, awaited } = at;
  const shown = viewed?.version ?? version;
  const isOffline = offline || (!viewed && base.kind !== 'loading' && isUnreached(base));
  const isLoading = listed === null || (!viewed && base.kind !== 'shown');
  const state = isOffline ? 'offline' : awaited !== null ? 'busy' : isLoading ? 'loading' : 'ready';
  const canStep = state === 'ready' || state === 'busy';
  const steps: VersionSteps = {
    ...{ state, latest: version, total: listed?.at(-1) ?? null },
    back: (canStep && listed?.findLast((known) => known < shown)) || null,
    forward: canStep ? (listed?.find((known) => known > shown) ?? null) : shown < version ? version : null,
  };
  return steps;
}
