import { useCallback, useEffect, useRef, useState } from 'react';
import { compareVersions } from '../../../shared/compare-versions.ts';
import type { ReleaseNote } from '../../../shared/release-note.ts';
import { bridge } from '../../page-bridge.ts';

/** Null has seen none. */
export function isUnseen({ version }: Pick<ReleaseNote, 'version'>, seen: string | null): boolean {
  return seen === null || compareVersions(version, seen) === 1;
}

/** What only mends something is no news. */
function hasUnseenNews(notes: readonly ReleaseNote[], seen: string | null): boolean {
  return notes.some((note) => isUnseen(note, seen) && note.groups.some(({ kind }) => kind !== 'fixed'));
}

interface AboutNews {
  readonly hasNews: boolean;
  readonly refresh: () => void;
}

/** Whether a release came out that the person hasn't read of yet. */
export function useAboutNews(accountId: string | null): AboutNews {
  const [hasNews, setHasNews] = useState(false);
  const latest = useRef(0);
  const refresh = useCallback(() => {
    latest.current += 1;
    const mine = latest.current;
    const { app } = bridge();
    Promise.all([app.releaseHistory(), app.lastSeenRelease()]).then(
      ([notes, seen]) => mine === latest.current && setHasNews(seen.ok && hasUnseenNews(notes, seen.value)),
      () => {},
    );
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each account has seen something else
  useEffect(refresh, [refresh, accountId]);
  return { hasNews, refresh };
}
