import { shownName } from '../../shared/hidden-characters.ts';
import type { Result } from '../../shared/result.ts';

/** One piece of what travels with a message. */
export type AttachmentPart =
  | { readonly type: 'image'; readonly image: string; readonly filename?: string }
  | { readonly type: 'file'; readonly data: string; readonly mimeType: string; readonly filename?: string };

export type AttachmentStatus =
  | { readonly type: 'running'; readonly reason: 'uploading'; readonly progress: number }
  /** Ready to go with the message. */
  | { readonly type: 'requires-action'; readonly reason: 'composer-send' }
  | { readonly type: 'incomplete'; readonly reason: 'error'; readonly message?: string }
  | { readonly type: 'complete' };

/** Whoever makes one may keep facts of its own on it: a thread passes them on untouched. */
export interface Attachment {
  readonly id: string;
  readonly type: 'image' | 'document' | 'file';
  readonly name: string;
  readonly contentType: string;
  readonly file?: File;
  readonly status: AttachmentStatus;
  /** Present once it is complete. */
  readonly content?: readonly AttachmentPart[];
}

export interface AttachmentAdapter {
  /** For the file chooser. */
  readonly accept: string;
  /** Why no file can be attached now, for the person; null when files can. */
  readonly refusal: string | null;
  /** Each one is a fuller state of the same attachment. */
  add(chosen: { readonly file: File }): AsyncIterable<Attachment>;
  /** Gives the fuller states of one that another composer held, or that a message took along in vain. */
  takeBack(attachment: Attachment): AsyncIterable<Attachment>;
  /** The complete attachment, or why the message can't take it along: the person reads it behind the file's name. */
  send(attachment: Attachment): Promise<Result<Attachment>>;
  remove(attachment: Attachment): Promise<void>;
}

/** Each reason once, behind the names of all files that it holds for. */
export function reasonsOf(refused: readonly { readonly name: string; readonly reason: string }[]): string[] {
  return [...new Set(refused.map(({ reason }) => reason))].map((reason) => {
    const names = refused.flatMap((each) => (each.reason === reason ? `«${shownName(each.name)}»` : []));
    return `${names.join(', ')}: ${reason}`;
  });
}
