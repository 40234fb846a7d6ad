import { useEffect, useMemo, useState } from 'react';
import { bridge } from '../../page-bridge.ts';
import { useSelected } from '../../state/observable.ts';
import { createPictureHistory, versionSteps } from './picture-history.ts';
import { type Picture, pictureKey } from './shelf.ts';

const QUIET_MS = 1000;

/**
 * What is shown of a dashboard, of which the server may have a newer version than the chat. A next version takes the
 * place of what is on the screen once it is there.
 */
export function usePictureHistory(picture: Picture, active: boolean, newestAtServer: number | undefined) {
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
  };
}
