/*
 * Lets a table page through rows that are sorted and cut by the server: each query is fetched, a
 * refusal becomes a thrown PageRefusal, and an accepted view goes to onView before its rows are
 * returned.
 */
import type { ArtifactRecordsView } from '../../../contract/artifacts.ts';
import { type Result, refusal } from '../../../shared/result.ts';
import { type PageQuery, PageRefusal, type RecordsSource, type TableColumn } from './records-source.ts';
import { UNREACHABLE } from './use-reading.ts';

/** Rows that the server arranges. */
export function serverRows(
  columns: readonly TableColumn[],
  fetch: (query: PageQuery) => Promise<Result<ArtifactRecordsView>>,
  onView: (view: ArtifactRecordsView) => void,
): RecordsSource {
  return {
    columns,
    async page(query) {
      const answer = await fetch(query).catch(() => refusal(UNREACHABLE));
      if (!answer.ok) throw new PageRefusal(answer.reason);
      const { rows, total } = answer.value;
      onView(answer.value);
      // Keys are places in the whole list, not in the page: with an offset of 100 the third row
      // gets the key 102.
      return { rows: rows.map((cells, place) => ({ key: query.offset + place, cells })), total };
    },
    position: async () => null,
  };
}
