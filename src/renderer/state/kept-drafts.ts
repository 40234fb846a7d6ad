import { readStored, writeStored } from './stored-text.ts';

/** The forms that take long to fill in. */
export type DraftForm = 'preset' | 'connector' | 'report' | 'person' | 'department' | 'model';

const keyOf = (personId: string, form: DraftForm) => `orvanta.drafts.${form}.${personId}`;

/**
 * What somebody was writing when their sign-in ended, or the program did; they find it again, and nobody else. Secrets
 * don't belong in it. Null forgets it.
 */
export const keepDraft = (personId: string, form: DraftForm, draft: object | null) =>
  writeStored(keyOf(personId, form), draft && JSON.stringify(draft));

/** For its form to read: an older version of the program may have written it. */
export function keptDraft(personId: string, form: DraftForm): unknown {
  try {
    return JSON.parse(readStored(keyOf(personId, form)) ?? 'null');
  } catch {
    return null;
  }
}
