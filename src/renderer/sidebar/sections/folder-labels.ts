import { shownName } from '../../../shared/hidden-characters.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';

/** The folder that a chat works in. */
export function folderOf({ local, server }: SidebarRow): string | null {
  const folder = local?.workingDirectory ?? server?.working_directory;
  // "/" and "C:\" stay what they are.
  return folder ? folder.replace(/(?<=[^/\\:])[/\\]+$/, '') : null;
}

const segmentsOf = (path: string) => path.split(/[/\\]+/).filter(Boolean);
const tail = (segments: readonly string[], length: number) => segments.slice(-length).join('/');

/** Calls each folder by as much of its end as tells it from the others. */
export function folderLabels(paths: readonly string[]): ReadonlyMap<string, string> {
  const folders = paths.map((path) => ({ path, segments: segmentsOf(path) }));
  const sharing = new Map<string, number>();
  for (const { segments } of folders) {
    for (const length of segments.keys()) {
      const end = tail(segments, length + 1);
      sharing.set(end, (sharing.get(end) ?? 0) + 1);
    }
  }
  return new Map(
    folders.map(({ path, segments }) => {
      let length = 1;
      while (length < segments.length && (sharing.get(tail(segments, length)) ?? 0) > 1) length += 1;
      return [path, shownName(tail(segments, length) || path)];
    }),
  );
}
