/*
 * Provides the views below it with three things about the shown version through contexts: a
 * service for its records, the origin of its numbers and its dataset parts. All are derived from
 * `source`, and each falls back to null or an empty object while nothing is shown. Only a saved
 * version 2 spec that has an artifact id gets a records service.
 */
import { type ReactNode, useMemo } from 'react';
import { isArtifactSpecV2 } from '../../../dashboard-spec/version-2/spec-v2.ts';
import type { DashboardTarget } from '../../../shared/dashboard-requests.ts';
import { toast } from '../../kit/toast-store.ts';
import { bridge } from '../../page-bridge.ts';
import {
  DatasetPartsContext,
  type NumberOrigin,
  NumberOriginContext,
  type RecordsService,
  RecordsServiceContext,
} from '../view-services.ts';
import type { PictureSource, ShownSource } from './picture-history.ts';

/**
 * One shared object keeps the context value identical between renders, so consumers don't render
 * again just because there are no parts.
 */
const NO_PARTS = {};

interface SourceServicesProps {
  readonly source: PictureSource;
  /** Null for one that the server doesn't have. */
  readonly artifactId: string | null;
  readonly version: number;
  readonly children: ReactNode;
}

/** What the server tells of the version that is shown. */
export function SourceServices({ source, artifactId, version, children }: SourceServicesProps) {
  const service = useMemo(() => {
    const isComputed = source.kind === 'shown' && !source.unsaved && isArtifactSpecV2(source.spec);
    return isComputed && artifactId !== null ? recordsService({ artifactId, version }, source) : null;
  }, [source, artifactId, version]);
  // `numberOrigin` builds a new object on each call; the memo keeps the context value stable until
  // the source changes.
  const origin = useMemo(() => numberOrigin(source), [source]);
  const parts = source.kind === 'shown' ? source.parts : undefined;
  return (
    <RecordsServiceContext value={service}>
      <NumberOriginContext value={origin}>
        <DatasetPartsContext value={parts ?? NO_PARTS}>{children}</DatasetPartsContext>
      </NumberOriginContext>
    </RecordsServiceContext>
  );
}

function numberOrigin(source: PictureSource): NumberOrigin | null {
  if (source.kind !== 'shown') return null;
  // This check comes before the one for `unsaved`, so an unsaved older spec still gets grades,
  // while an unsaved version 2 spec gets null.
  if (!isArtifactSpecV2(source.spec)) return { kind: 'grades' };
  return source.unsaved ? null : { kind: 'datasets', origins: source.origins ?? {} };
}

/** The records behind one version, as the organisation's server has them. */
function recordsService(target: DashboardTarget, { records, offline }: ShownSource): RecordsService {
  const { chat } = bridge();
  return {
    availability: records,
    offline,
    // `where` goes out empty, and `target` supplies the artifact id and version to which the block
    // belongs.
    page: (block, points, { sort, ...piece }) =>
      chat.artifactRecords({ ...target, ...piece, block, points, where: [], order: sort }),
    recipe: (block) => chat.artifactRecipe({ ...target, block }),
    save: (block, points, { sort }, title) =>
      chat.saveArtifactRecords({ ...target, block, points, where: [], order: sort, title }),
    announce: toast,
  };
}
