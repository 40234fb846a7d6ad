/*
 * Serves one open .docx to two parties: the hub, which reads, edits and asks for the selection,
 * and the person, who selects, types, accepts and undoes. Readings come from a cached view that is
 * parsed again once the held file has other contents. Changes are made on a freshly parsed copy
 * and reach the file and the view only through `save`, so a task that fails halfway leaves both as
 * they were. The assistant must have read the present contents before it may change them; the
 * person need not.
 */
import { DOCUMENT_PROFILE, RPC_INVALID_REQUEST, RPC_METHOD_NOT_FOUND } from '../../../src/contract/document-driver.ts';
import { RpcError } from '../../../src/contract/rpc-error.ts';
import {
  type EditReceipt,
  editParamsSchema,
  MAX_RECEIPT_RECORDS,
  readParamsSchema,
  type SelectionReply,
  selectionParamsSchema,
  WORD_EDIT,
  WORD_READ,
  WORD_SELECTION,
} from '../../../src/contract/word-driver.ts';
import { cutText } from '../../../src/shared/cut-text.ts';
import { messageOf } from '../../../src/shared/message-of.ts';
import type { DriverKind, OpenDocument } from '../driver-kind.ts';
import { type HeldFile, holdFile } from '../files/held-file.ts';
import { OperationFailure } from '../operation-failure.ts';
import { type DocumentText, readDocumentText } from './document-text.ts';
import { checkTracking, EditSession } from './edit-session.ts';
import { exportPdf } from './export-pdf.ts';
import { pendingChanges } from './pending-changes.ts';
import { acceptAssistant, typeOver } from './persons-edits.ts';
import { readComments, readOutline, readRevisions, readText, textBetween } from './readings.ts';
import { openWordPackage, type WordPackage } from './word-package.ts';

const MAX_FAILURE_TEXT = 1000;

export const word: DriverKind = {
  type: 'Word',
  profile: DOCUMENT_PROFILE,
  capabilities: [
    'read.text',
    'read.outline',
    'read.revisions',
    'read.comments',
    'read.own',
    'selection',
    'edit.replace_text',
    'edit.insert_paragraph',
    'edit.add_comment',
    'edit.format_paragraph',
    'edit.format_text',
    'edit.rewrite_own',
    'edit.revoke_own',
    'export.pdf',
  ],
  extension: '.docx',
  async open(path) {
    const file = await holdFile(path);
    // Parsing happens before the document counts as open, so a file without a Word body is refused
    // here and not at the first request.
    return openDocument(file, await viewOf(file));
  },
};

/** The file's contents, taken apart. */
interface View {
  /**
   * Compared by identity with the contents of the held file to tell whether this view is out of
   * date.
   */
  readonly contents: Buffer;
  readonly document: WordPackage;
  readonly text: DocumentText;
}

async function viewOf({ contents }: HeldFile): Promise<View> {
  const document = await openWordPackage(contents);
  return { contents, document, text: readDocumentText(document.root) };
}

function openDocument(file: HeldFile, first: View): OpenDocument {
  let view = first;
  /** What the assistant has read last: its addresses and quotes hold for this alone. */
  let read: Buffer | null = null;
  let selection = { start: 0, text: '' };
  // Whole file contents before and after each save, by the assistant or the person, with the
  // newest last.
  const undoList: { readonly label: string; readonly before: Buffer; readonly after: Buffer }[] = [];

  const look = async () => {
    if (view.contents !== file.contents) view = await viewOf(file);
    return view;
  };

  /** Writes what has become of the document; false when another program has saved it meanwhile. */
  async function save(document: WordPackage, label: string): Promise<boolean> {
    // Must be taken before `replace`, since `file.contents` is read again afterwards as the state
    // that undo expects to find.
    const before = file.contents;
    const bytes = await document.parts.toBytes();
    const outcome = await file.replace(bytes).catch((cause: unknown) => {
      throw new Error(`The document could not be saved: ${messageOf(cause)}`, { cause });
    });
    if (outcome === 'changed') return false;
    undoList.push({ label, before, after: file.contents });
    // The edited tree becomes the view without being parsed again. `read` is left alone, so the
    // assistant has to read anew before its next change.
    view = { contents: file.contents, document, text: readDocumentText(document.root) };
    return true;
  }

  async function answerRead(params: unknown): Promise<object> {
    const { strategy, layer, maxChars } = checked(readParamsSchema, params);
    // A file that is being replaced or was taken away is still open here.
    await file.refresh().catch(() => false);
    const { document, text, contents } = await look();
    // Any reading counts, whichever layer or strategy was asked for and however much of it fitted
    // into `maxChars`.
    read = contents;
    if (layer === 'revisions') return readRevisions(text, maxChars);
    if (layer === 'comments') return readComments(document, text, maxChars);
    return strategy === 'outline' ? readOutline(document, text, maxChars) : readText(text, layer, maxChars);
  }

  async function edit(params: unknown): Promise<EditReceipt> {
    const { operations, undoLabel } = checked(editParamsSchema, params);
    // The operation at work, for the receipt of a failure; null while a failure would belong to
    // none of them.
    let index: number | null = null;
    try {
      const isChanged = await file.refresh();
      const document = await openWordPackage(file.contents);
      const session = new EditSession(document, new Date());
      const changes = operations.filter((operation) => operation.op !== 'export_pdf');
      if (changes.length > 0) {
        // Either the file has changed just now, or it changed earlier and the assistant has not
        // read it since. `read` is null before the first reading, which refuses the batch as well.
        if (isChanged || file.contents !== read) throw changedMeanwhile();
        checkTracking(document);
      }
      for (const change of changes) {
        index = change.index;
        session.apply(change);
      }
      const pending = pendingChanges(session.text);
      const pdf = operations.find(({ op }) => op === 'export_pdf');
      index = pdf?.index ?? null;
      // The PDF is made from the edited copy before that is saved. If the export fails, the
      // document has not been touched yet.
      const exported = pdf ? await exportPdf(file.path, document) : null;
      try {
        index = null;
        if (changes.length > 0 && !(await save(document, undoLabel))) throw changedMeanwhile();
      } catch (error) {
        // The save has failed, so the batch has not happened, and the PDF that shows its changes
        // must go too.
        await exported?.remove();
        throw error;
      }
      // Ids from `firstId` on were given in this session; older pending revisions are left out
      // here but still count in `pendingRevisions`.
      const revisions = pending.filter(({ id }) => id >= session.firstId).map(({ id: _, ...revision }) => revision);
      return {
        status: 'applied',
        applied: operations.length,
        revisions: revisions.slice(0, MAX_RECEIPT_RECORDS),
        failed: null,
        settingsRestored: true,
        comments: session.comments,
        exported: exported && { path: exported.path, pendingRevisions: pending.length },
      };
    } catch (error) {
      const code = error instanceof OperationFailure ? error.code : 'editor_failed';
      const failed = { index, code, message: cutText(messageOf(error), MAX_FAILURE_TEXT) };
      return { status: 'rolled_back', applied: 0, revisions: [], failed, settingsRestored: true };
    }
  }

  async function answerSelection(params: unknown): Promise<SelectionReply> {
    const { key } = checked(selectionParamsSchema, params);
    const { text } = await look();
    const whole = textBetween(text, { start: 0, end: Number.POSITIVE_INFINITY });
    // The text that was selected may have moved; without it only the cursor is left.
    const { text: selected } = selection;
    // The nearest occurrence at or before the old start, and the nearest at or after it. If the
    // text stood at 100 and is now found at 96 and 130, the distances are 4 and 30, and 96 wins.
    // An empty text is found at the old start itself, or at the end of a shorter document.
    const places = [whole.lastIndexOf(selected, selection.start), whole.indexOf(selected, selection.start)];
    const start = places.filter((place) => place >= 0).sort((one, other) => distance(one) - distance(other))[0];
    if (start === undefined) selection = { start: Math.min(selection.start, whole.length), text: '' };
    else selection = { start, text: selected };
    return { key, inMainText: true, ...selection, end: selection.start + selection.text.length };
  }
  const distance = (place: number) => Math.abs(place - selection.start);

  /** The person's own change: what others have saved meanwhile is there already. */
  async function change(label: string, task: (document: WordPackage) => string): Promise<string> {
    await file.refresh();
    const document = await openWordPackage(file.contents);
    const said = task(document);
    if (await save(document, label)) return said;
    throw new Error('Another program has saved the document meanwhile: try again.');
  }

  return {
    get metrics() {
      const { paragraphs } = view.text;
      // The last `end` counts one separator between neighbouring paragraphs, which is taken off
      // again: lengths of 10, 20 and 5 end at 37, and 37 - 3 + 1 gives 35.
      return { paragraphs: paragraphs.length, characters: (paragraphs.at(-1)?.end ?? 0) - paragraphs.length + 1 };
    },
    async answer(method, params) {
      if (method === WORD_READ) return answerRead(params);
      if (method === WORD_EDIT) return edit(params);
      if (method === WORD_SELECTION) return answerSelection(params);
      throw new RpcError(RPC_METHOD_NOT_FOUND, `Word knows no ${method}.`);
    },
    person: {
      select: {
        takes: 'TEXT',
        async run(text) {
          const start = textBetween((await look()).text, { start: 0, end: Number.POSITIVE_INFINITY }).indexOf(text);
          if (start < 0) throw new Error('The document has no such text.');
          selection = { start, text };
          return `Selected at ${start}.`;
        },
      },
      change: {
        takes: 'OLD => NEW',
        run: (text) => change('typing', ({ root }) => typeOver(root, text)),
      },
      accept: {
        takes: '',
        run: () => change('accepting', ({ root }) => `Accepted ${acceptAssistant(root)} changes by the assistant.`),
      },
      undo: {
        takes: '',
        async run() {
          await file.refresh();
          const last = undoList.at(-1);
          if (!last) throw new Error('There is nothing to undo.');
          // Compares bytes, because a refresh may have put equal contents into another buffer.
          // `replace` can still report a change that came after the refresh.
          if (!file.contents.equals(last.after) || (await file.replace(last.before)) === 'changed') {
            throw new Error('Another program has saved the document since: there is nothing to undo.');
          }
          // Only now, so that a failed undo keeps its entry. The restored contents equal the
          // `after` of the entry before, which lets undo go on step by step.
          undoList.pop();
          await look();
          return `Undone: «${last.label}».`;
        },
      },
    },
  };
}

const changedMeanwhile = () =>
  new OperationFailure('document_changed', 'The document has changed since the assistant has read it.');

function checked<Value>(schema: { safeParse(value: unknown): { data?: Value } }, params: unknown): Value {
  const { data } = schema.safeParse(params);
  // No data means that the schema has refused the request; the caller gets an RPC error here
  // instead of a receipt.
  if (data === undefined) throw new RpcError(RPC_INVALID_REQUEST, 'The request has a form that Word does not know.');
  return data;
}
