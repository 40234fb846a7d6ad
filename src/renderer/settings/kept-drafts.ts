import { readStored, writeStored } from '../state/stored-text.ts';
import { whenQuiet } from '../state/when-quiet.ts';

/** The forms that take long to fill in. */
export type DraftForm = 'preset' | 'connector' | 'report';

const WRITE_AFTER_MS = 300;

const keyOf = (personId: string, form: DraftForm) => `orvanta.drafts.${form}.${personId}`;

const unwritten = new Map<string, string | null>();

function writeAll(): void {
  writeSoon.cancel();
  for (const [key, text] of unwritten) writeStored(key, text);
  unwritten.clear();
}

const writeSoon = whenQuiet(writeAll, WRITE_AFTER_MS);

/**
 * What somebody was writing when their sign-in ended, or the program did; they find it again, and nobody else. Secrets
 * don't belong in it. Null forgets it.
 */
export function keepDraft(personId: string, form: DraftForm, draft: object | null): void {
  unwritten.set(keyOf(personId, form), draft && JSON.stringify(draft));
  writeSoon();
}

/** For its form to read: an older version of the program may have written it. */
export function keptDraft(personId: string, form: DraftForm): unknown {
  writeAll();
  try {
    return JSON.parse(readStored(keyOf(personId, form)) ?? 'null');
  } catch {
    return null;
  }
}
