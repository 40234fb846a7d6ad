/*
 * Shows the person's files or the trash over the workspace, with a search by name. The chosen view
 * and the typed text are the only state here; together they make the query, whose result decides
 * between the loading text, the empty note and the rows. While a new query runs, the list of the
 * previous one stays on screen, and a failed reading adds a notice without removing files already
 * known.
 */
import { useState } from 'react';
import { LIBRARY_LIST_LIMIT, LIBRARY_QUERY_MAX_LENGTH } from '../../contract/file-limits.ts';
import type { LibraryView } from '../../contract/files.ts';
import { CoverScreen } from '../cover/cover-screen.tsx';
import { ChoiceGroup } from '../kit/choice-group.tsx';
import { SearchField } from '../kit/search-field.tsx';
import { MY_FILES_EMPTY, MY_FILES_OFFLINE, MY_FILES_TITLE, TRASH_EMPTY } from '../wording/library-wording.ts';
import { FileRow } from './file-row.tsx';
import { useLibraryFiles } from './library-queries.ts';

/**
 * The first of each pair is the value that goes into the query as the view, the second its label.
 */
const VIEWS = [
  ['files', 'Файлы'],
  ['trash', 'Корзина'],
] as const;

interface MyFilesScreenProps {
  readonly activeId: string | null;
  readonly onClose: () => void;
  /** What is searched for at first. */
  readonly query?: string;
}

/** The person's files at the organisation's server. */
export function MyFilesScreen({ activeId, onClose, query = '' }: MyFilesScreenProps) {
  const [view, setView] = useState<LibraryView>('files');
  const [search, setSearch] = useState(query);
  // `isPlaceholderData` marks files that belong to the previous view or search. Without that
  // check, an empty trash would make the next view claim to be empty before its answer came.
  const { data: files, isError, isPending, isPlaceholderData } = useLibraryFiles(view, search);
  // Trimmed just as the query trims it, so text of spaces alone counts as no search and the note
  // quotes what was really sought.
  const sought = search.trim();
  return (
    <CoverScreen
      title={MY_FILES_TITLE}
      activeId={activeId}
      onClose={onClose}
      notice={
        <p role="status" className="text-attention">
          {isError && MY_FILES_OFFLINE}
        </p>
      }
      isUnread={isError && !files}
      head={
        <>
          <SearchField
            label="Поиск по файлам"
            placeholder="Поиск по названию"
            maxLength={LIBRARY_QUERY_MAX_LENGTH}
            value={search}
            onChange={setSearch}
            autoFocus
          />
          <ChoiceGroup label="Что показать" choices={VIEWS} value={view} onChange={setView} />
        </>
      }
    >
      {isPending && <p className="animate-late text-muted-foreground [animation-delay:1s]">Загружаю файлы…</p>}
      {files?.length === 0 && !isPlaceholderData && <p className="text-muted-foreground">{emptyNote(view, sought)}</p>}
      {files && files.length > 0 && (
        <ul
          aria-label={view === 'trash' ? 'Файлы в корзине' : 'Список файлов'}
          className="divide-y divide-border rounded-card border border-border bg-card"
        >
          {files.map((file) => (
            <FileRow key={file.fileId} file={file} />
          ))}
        </ul>
      )}
      {files && files.length >= LIBRARY_LIST_LIMIT && (
        <p className="pt-3 text-small text-muted-foreground">
          Здесь не больше {LIBRARY_LIST_LIMIT} файлов — остальные найдёт поиск.
        </p>
      )}
    </CoverScreen>
  );
}

/**
 * A search takes precedence over the view: an unsuccessful search in the trash doesn't mean that
 * the trash is empty.
 */
function emptyNote(view: LibraryView, sought: string): string {
  if (sought !== '') return `Ничего не найдено по «${sought}»`;
  return view === 'trash' ? TRASH_EMPTY : MY_FILES_EMPTY;
}
