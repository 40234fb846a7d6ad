import { useMutation, useMutationState, useQueryClient } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import type { FileDeleteMode, LibraryFile } from '../../contract/files.ts';
import { type Refusal, refusal, type Success } from '../../shared/result.ts';
import { toast } from '../kit/toast-store.ts';
import { bridge } from '../page-bridge.ts';
import { CHANGED_COPY, changeRefusal, openRefusal, replaceLabel } from '../wording/library-wording.ts';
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
  /** What has come of the latest. */
  readonly note: string | null;
  run(work: FileWork): Promise<void>;
}

/** It goes on when the file's row goes away, and is found there again. */
export function useFileWork({ fileId, name }: Pick<LibraryFile, 'fileId' | 'name'>): FileWorkState {
  const cache = useQueryClient();
  const mutationKey = ['file-work', fileId];
  const shown = useRef(false);
  useEffect(() => {
    shown.current = true;
    return () => {
      shown.current = false;
    };
  }, []);

  const { mutateAsync } = useMutation({
    mutationKey,
    mutationFn: (work: FileWork) => perform(fileId, work),
    networkMode: 'always',
    onSuccess({ ok, note }, { kind }) {
      if (kind !== 'open' && kind !== 'reveal') void rereadFiles(cache);
      if (note !== null && !shown.current) {
        toast({ title: name, description: note, variant: ok ? 'default' : 'destructive' });
      }
    },
  });
  const latest = useMutationState({ filters: { mutationKey }, select: ({ state }) => state }).at(-1);
  return {
    running: latest?.status === 'pending' ? (latest.variables as FileWork).kind : null,
    note: (latest?.data as FileWorkEnd | undefined)?.note ?? null,
    async run(work) {
      if (cache.isMutating({ mutationKey }) === 0) await mutateAsync(work);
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
      return { ok: true, note: opened.changed ? CHANGED_COPY : null };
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
