/*
 * Lists the files a chat works with in a folding card, where one row at a time unfolds into its
 * details. The list query feeds the rows, and each row asks for its own preparation state. Usage
 * is asked for only once a row is unfolded, because that is when its details mount. The actions
 * there go through one `run`, and the buttons and the status line are both drawn from the
 * `running` and `note` that come with it.
 */
import FileText from 'lucide-react/icons/file-text';
import { useState } from 'react';
import type { FilePreparation } from '../../contract/file-preparation.ts';
import type { LibraryFile } from '../../contract/files.ts';
import { shownName } from '../../shared/hidden-characters.ts';
import { Button } from '../kit/button.tsx';
import { Card } from '../kit/folding-card.tsx';
import { mergeClasses } from '../kit/merge-classes.ts';
import { ON_MAC } from '../shortcuts/chords.ts';
import { useDelayed } from '../state/use-delayed.ts';
import {
  expiryLabel,
  MY_FILES_OFFLINE,
  REPLACING,
  sizeLabel,
  THREAD_FILES_EMPTY,
  usageLines,
} from '../wording/library-wording.ts';
import { useFileWork } from './file-work.ts';
import { useFilePreparation, useFileUsage, useThreadFiles } from './library-queries.ts';

/** What the chat works with. */
export function FilesCard({ chatId }: { readonly chatId: string | null }) {
  // With a null `chatId` the query is disabled and `files` stays undefined, so the count falls
  // back to 0 and the empty text shows. A failed refetch keeps the data read earlier, so the
  // offline notice can stand above a list that still works.
  const { data: files, isError } = useThreadFiles(chatId);
  // One id rather than a flag per row, so opening a row folds the other and unmounts its details.
  const [openId, setOpenId] = useState<string | null>(null);
  return (
    <Card title="Файлы" count={files?.length ?? 0}>
      {isError && (
        <p role="status" className="text-muted-foreground">
          {MY_FILES_OFFLINE}
        </p>
      )}
      {!isError && (chatId === null || files?.length === 0) && (
        <p className="text-muted-foreground">{THREAD_FILES_EMPTY}</p>
      )}
      {chatId !== null && files && files.length > 0 && (
        <ul aria-label="Файлы" className="-mx-1.5">
          {files.map((file) => {
            const open = file.fileId === openId;
            const name = shownName(file.name);
            return (
              <li key={file.fileId}>
                <button
                  type="button"
                  aria-expanded={open}
                  onClick={() => setOpenId(open ? null : file.fileId)}
                  className="flex min-h-8 w-full items-center gap-2 rounded-control px-1.5 text-left transition-colors hover:bg-muted"
                >
                  <FileText aria-hidden="true" size={16} className="shrink-0 text-muted-foreground" />
                  <span title={name} className="min-w-0 flex-1 truncate">
                    {name}
                  </span>
                  <FileStatus fileId={file.fileId} />
                </button>
                {open && <FileDetails file={file} chatId={chatId} />}
              </li>
            );
          })}
        </ul>
      )}
    </Card>
  );
}

/**
 * A `null` label shows no word at all. The full `Record` makes a new state a type error until it
 * has an entry here.
 */
const PREPARATION: Readonly<Record<FilePreparation['state'], string | null>> = {
  preparing: 'Готовлю',
  ready: 'Готов',
  failed: 'Не подготовлен',
  unprepared: null,
};

/**
 * Renders nothing while the state is still undefined as well as when its label is null, so a row
 * never shows a guess.
 */
function FileStatus({ fileId }: { readonly fileId: string }) {
  const state = useFilePreparation(fileId);
  const label = state && PREPARATION[state];
  return (
    label && (
      <span
        className={mergeClasses(
          'shrink-0 text-caption',
          state === 'ready' ? 'text-muted-foreground' : 'font-medium text-attention',
        )}
      >
        {label}
      </span>
    )
  );
}

const LOADING_QUIET_MS = 1000;

function FileDetails({ file, chatId }: { readonly file: LibraryFile; readonly chatId: string }) {
  const { data: usage } = useFileUsage(file.fileId);
  const { running, note, noteElement, run } = useFileWork(file);
  const busy = running !== null;
  // True once the delayed copy has caught up with `running`, so a quick open shows no loading
  // text. It can also be true at rest, when both are null, which is why the text below checks
  // `running` as well.
  const isLong = useDelayed(running, LOADING_QUIET_MS) === running;
  // Chats are emptied out before the wording, so a file used only in chats gets no usage text. The
  // empty string is then dropped from `facts` by `filter(Boolean)`, leaving no stray separator.
  const used = usage ? usageLines({ ...usage, threads: [] }).join(', ') : '';
  const facts = [sizeLabel(file.sizeBytes), expiryLabel(file), used && `используется: ${used}`];
  return (
    <div className="px-1.5 pt-0.5 pb-1">
      <p className="text-muted-foreground">{facts.filter(Boolean).join(' · ')}</p>
      <div className="mt-2 flex flex-wrap gap-1.5">
        <Button look="outline" size="small" off={busy} onClick={() => run({ kind: 'open' })}>
          Открыть
        </Button>
        <Button look="outline" size="small" off={busy} onClick={() => run({ kind: 'reveal' })}>
          {ON_MAC ? 'Показать в Finder' : 'Показать в папке'}
        </Button>
        <Button
          look="outline"
          size="small"
          title="Дашборды на этом файле пересчитаются сами"
          off={busy}
          onClick={() => run({ kind: 'replace' })}
        >
          Заменить версией
        </Button>
        <Button
          look="outline"
          size="small"
          title="Файл останется в «Моих файлах»"
          off={busy}
          onClick={() => run({ kind: 'unlink', chatId })}
        >
          Убрать из чата
        </Button>
      </div>
      <p ref={noteElement} role="status" className="text-muted-foreground not-empty:mt-2">
        {(running === 'open' || running === 'reveal') && isLong && 'Загружаю файл…'}
        {running === 'replace' && REPLACING}
        {!busy && note}
      </p>
    </div>
  );
}
