import { useEffect, useMemo, useState } from 'react';
import type { ArtifactView } from '../../../contract/artifacts.ts';
import { bridge } from '../../page-bridge.ts';
import { useSelected } from '../../state/observable.ts';
import { createPictureHistory, versionSteps } from './picture-history.ts';
import { type Picture, pictureKey } from './shelf.ts';

const QUIET_MS = 1000;
const SERVER_REFRESH_MS = 30_000;

/**
 * What is shown of a dashboard, of which the server may have a newer version than the chat. A next version takes the
 * place of what is on the screen once it is there.
 */
export function usePictureHistory(picture: Picture, active: boolean) {
  const key = pictureKey(picture);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells whether it is another one
  const latest = useMemo(() => createPictureHistory(picture, bridge().chat), [key]);
  const [history, setHistory] = useState(latest);
  useEffect(() => (active ? latest.follow() : undefined), [latest, active]);
  useEffect(() => {
    const take = () => setHistory(latest);
    const look = () => {
      if (latest.state.base.kind !== 'loading') take();
    };
    look();
    const stop = latest.subscribe(look);
    const timer = setTimeout(take, QUIET_MS);
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, [latest]);

  const head = useServerHead(picture, active);
  const newestAtServer = head?.artifact.headVersion;
  useEffect(() => {
    if (newestAtServer !== undefined) history.notice(newestAtServer);
  }, [history, newestAtServer]);

  const state = useSelected(history, (now) => now);
  const { base, viewed } = state;
  return {
    picture: history.picture,
    source: viewed?.source ?? base,
    version: viewed?.version ?? history.picture.version,
    steps: versionSteps(history.picture, state),
    go: history.go,
    head,
  };
}

/** The newest that the server has of a dashboard; null until it tells. It is asked while the dashboard is seen. */
function useServerHead({ artifactId: id, version, saved }: Picture, active: boolean): ArtifactView | null {
  const artifactId = saved === true ? id : null;
  const [head, setHead] = useState<ArtifactView | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the chat has just repaired needs no attention any more
  useEffect(() => {
    if (artifactId === null || !active) return;
    let isWanted = true;
    const read = async () => {
      const answer = await bridge()
        .chat.artifactHead(artifactId)
        .catch(() => null);
      if (isWanted && answer?.ok) setHead(answer.value);
    };
    void read();
    const timer = setInterval(() => void read(), SERVER_REFRESH_MS);
    return () => {
      isWanted = false;
      clearInterval(timer);
    };
  }, [artifactId, version, active]);
  return head?.artifact.id === artifactId ? head : null;
}
