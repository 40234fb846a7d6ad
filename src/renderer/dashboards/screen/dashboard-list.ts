import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect } from 'react';
import type { ARTIFACT_LIST_LIMIT_MAX, ArtifactSummary } from '../../../contract/artifacts.ts';
import { bridge } from '../../page-bridge.ts';
import { reread } from '../../state/query-client.ts';

const MY_PICTURES_KEY = ['my-pictures'];
const LIST_LIMIT: typeof ARTIFACT_LIST_LIMIT_MAX = 200;
const SERVER_REFRESH_MS = 30_000;

interface DashboardList {
  /** The latest changed first. */
  readonly items: readonly ArtifactSummary[];
  /** As they were kept on this device: the server can't be reached. */
  readonly offline: boolean;
}

/** The list can't be had; the message is the main process's reason. */
class PicturesUnavailable extends Error {}

async function fetchPictures(): Promise<DashboardList> {
  const listed = await bridge().chat.artifacts(LIST_LIMIT);
  if (!listed.ok) throw new PicturesUnavailable(listed.reason);
  const items = listed.value.toSorted((one, other) => other.updatedAtMs - one.updatedAtMs);
  return { items, offline: listed.offline === true };
}

/** All dashboards of the person, for as long as they are wanted. */
export function useMyPictures(enabled = true) {
  const cache = useQueryClient();
  useEffect(() => {
    if (!enabled) return;
    const { chat } = bridge();
    const refresh = () => void reread(cache, MY_PICTURES_KEY);
    const ends = [
      chat.onArtifactSaved(refresh),
      chat.onStateNotice(({ kind }) => {
        if (kind === 'box-back') refresh();
      }),
    ];
    return () => {
      for (const end of ends) end();
    };
  }, [cache, enabled]);
  return useQuery({
    queryKey: MY_PICTURES_KEY,
    queryFn: fetchPictures,
    enabled,
    refetchInterval: SERVER_REFRESH_MS,
    refetchOnReconnect: false,
  });
}
