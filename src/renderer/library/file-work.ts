import { useMutation, useMutationState, useQueryClient } from '@tanstack/react-query';
import { type RefObject, useId, useRef } from 'react';
import type { FileDeleteMode, LibraryFile } from '../../contract/files.ts';
import { type Refusal, refusal, type Success } from '../../shared/result.ts';
import { toast } from '../kit/toast-store.ts';
import { bridge } from '../page-bridge.ts';
import { changedCopyNote, changeRefusal, openRefusal, replaceLabel } from '../wording/library-wording.ts';
import { rereadFiles } from './library-queries.ts';

/** What the person can have done with a file. */
type FileWork =
  | { readonly kind: 'save' | 'restore' | 'replace' | 'open' | 'reveal' }
  | { readonly kind: 'remove'; readonly mode: FileDeleteMode }
  | { readonly kind: 'unlink'; readonly chatId: string };

interface FileWorkEnd {
  readonly ok: boolean;
  /** For the person; null when there is nothing to tell. */
  readonly note: string | null;
}

interface FileWorkState {
  /** What is being done now: one thing at a time. */
  readonly running: FileWork['kind'] | null;
  /** What has come of the latest, where it was begun. */
  readonly note: string | null;
  /** Where the note is shown: what nobody sees there is told in a toast. */
  readonly noteElement: RefObject<HTMLParagraphElement | null>;
  run(work: FileWork): Promise<void>;
}

interface BegunWork {
  readonly work: FileWork;
  /** One of the places where the file is shown. */
  readonly place: string;
}

/** It goes on when the file's row goes away, and is found there again. */
export function useFileWork({ fileId, name }: Pick<LibraryFile, 'fileId' | 'name'>): FileWorkState {
  const cache = useQueryClient();
  const mutationKey = ['file-work', fileId];
  const place = useId();
  const noteElement = useRef<HTMLParagraphElement>(null);

  const { mutateAsync } = useMutation({
    mutationKey,
    mutationFn: ({ work }: BegunWork) => perform(fileId, work),
    networkMode: 'always',
    onSuccess({ ok, note }, { work: { kind } }) {
      if (kind !== 'open' && kind !== 'reveal') void rereadFiles(cache);
      const isSeen = noteElement.current?.closest('[inert]') === null;
      if (note !== null && !isSeen) {
        toast({ title: name, description: note, variant: ok ? 'default' : 'destructive' });
      }
    },
  });
  const latest = useMutationState({ filters: { mutationKey }, select: ({ state }) => state }).at(-1);
  const begun = latest?.variables as BegunWork | undefined;
  return {
    running: latest?.status === 'pending' ? (begun?.work.kind ?? null) : null,
    note: begun?.place === place ? ((latest?.data as FileWorkEnd | undefined)?.note ?? null) : null,
    noteElement,
    async run(work) {
      if (cache.isMutating({ mutationKey }) === 0) await mutateAsync({ work, place });
    },
  };
}

async function perform(fileId: string, work: FileWork): Promise<FileWorkEnd> {
  const { files } = bridge();
  const unreachable = (): Refusal => refusal('unreachable');
  switch (work.kind) {
    case 'open':
    case 'reveal': {
      const opened = await files[work.kind](fileId).catch(unreachable);
      if (!opened.ok) return { ok: false, note: openRefusal(opened.reason) };
      return { ok: true, note: opened.changed ? changedCopyNote(opened.changed) : null };
    }
    case 'replace': {
      const replaced = await files.replace(fileId).catch(unreachable);
      return { ok: replaced.ok, note: replaceLabel(replaced) };
    }
    case 'unlink':
      return changeEnd(work.kind, await files.unlink({ fileId, threadId: work.chatId }).catch(unreachable));
    case 'remove':
      return changeEnd(work.kind, await files.remove({ fileId, mode: work.mode }).catch(unreachable));
    case 'save':
    case 'restore':
      return changeEnd(work.kind, await files[work.kind](fileId).catch(unreachable));
  }
}

function changeEnd(change: Parameters<typeof changeRefusal>[0], done: Success<unknown> | Refusal): FileWorkEnd {
  return { ok: done.ok, note: done.ok ? null : changeRefusal(change, done.reason) };
}
