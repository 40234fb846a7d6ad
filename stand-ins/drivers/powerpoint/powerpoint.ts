/*
 * Holds one .pptx open and answers requests to read, draw and edit it, along with the actions of a
 * person at the program. A request first takes in what is on disk, then runs on the presentation
 * in memory. Changes are made on a second copy parsed from the file's bytes, and `write` puts that
 * copy in place only once the file has been saved. After a save by another program, edits by
 * request are refused until the slides have been read again.
 */
import {
  PRESENTATION_PROFILE,
  RPC_INVALID_REQUEST,
  RPC_METHOD_NOT_FOUND,
} from '../../../src/contract/document-driver.ts';
import {
  DRAWS_SLIDES,
  EDITS_PRESENTATIONS,
  PRESENTATION_EDIT,
  PRESENTATION_IMAGE,
  PRESENTATION_READ,
  PRESENTATION_SELECTION,
  PRESENTATION_TEMPLATE,
  type PresentationOperation,
  presentationRequestSchemas,
  READS_PRESENTATIONS,
} from '../../../src/contract/presentation-driver.ts';
import { RpcError } from '../../../src/contract/rpc-error.ts';
import { messageOf } from '../../../src/shared/message-of.ts';
import type { DriverKind, OpenDocument } from '../driver-kind.ts';
import { holdFile } from '../files/held-file.ts';
import { OperationFailure } from '../operation-failure.ts';
import { applyOperation } from './edit-operations.ts';
import { openPresentation, type Presentation } from './presentation.ts';
import { readSlides, readTemplate } from './read-slides.ts';
import { findShape, shapesIn, shapeTree } from './shapes.ts';
import { drawSlide } from './slide-picture.ts';
import { replaceText } from './text-body.ts';

export const powerpoint: DriverKind = {
  type: 'PowerPoint',
  profile: PRESENTATION_PROFILE,
  capabilities: [READS_PRESENTATIONS, DRAWS_SLIDES, EDITS_PRESENTATIONS],
  extension: '.pptx',
  open: openPptx,
};

/**
 * Starts in lower case because it follows `Nothing was changed: ` in an edit's receipt.
 */
const SAVED_MEANWHILE = 'another program has saved the presentation meanwhile. Read the slides again.';

/**
 * One step of undo. It keeps the whole file as it was, so undoing means writing those bytes back
 * and not reversing operations.
 */
interface Batch {
  readonly label: string;
  readonly before: Buffer;
}

/**
 * The state below belongs to one opening. Two openings of the same path know of each other only
 * through the file.
 */
async function openPptx(path: string): Promise<OpenDocument> {
  const file = await holdFile(path);
  let presentation = await openPresentation(file.contents);
  // A file in which a slide is missing is not opened.
  presentation.slides();
  // The bytes from which `presentation` was read. They are compared by identity, so this has to be
  // set again after every write of our own.
  let shown = file.contents;
  /** Another program has saved something that the assistant hasn't read: its ids may name other shapes. */
  let isUnread = false;
  // The newest is last. It holds only our own writes since the last foreign save.
  let undoable: Batch[] = [];
  let selection: { readonly slideId: number; readonly shapeId?: number } | null = null;

  /** What another program has saved is what PowerPoint shows from then on. */
  async function refresh(): Promise<void> {
    // One that was moved or deleted stays open as it is.
    await file.refresh().catch(() => {});
    // If the new contents can't be parsed, the error leaves `shown` as it was, so the next request
    // tries again. The undo steps are dropped because their bytes would wipe out what the other
    // program saved.
    if (file.contents === shown) return;
    presentation = await openPresentation(file.contents);
    shown = file.contents;
    undoable = [];
    isUnread = true;
  }

  const write = async (next: Presentation, label: string) => {
    // Taken before the replacement, after which `file.contents` is the new version.
    const before = file.contents;
    if ((await file.replace(await next.parts.toBytes())) === 'changed') {
      await refresh();
      throw new Error(SAVED_MEANWHILE);
    }
    undoable.push({ label, before });
    presentation = next;
    // Without this the next refresh would take our own save for another program's, forget the undo
    // steps and block further edits.
    shown = file.contents;
  };

  /** The operations run on a copy: one that fails may have done half of its work, and leaves no trace that way. */
  async function edit(label: string, operations: readonly PresentationOperation[]): Promise<object> {
    // Used when the file was left alone, so `applied` is empty even if operations had succeeded on
    // the copy.
    const nothingDone = (why: string) => {
      const failed = { index: 0, op: operations[0]?.op, code: 'editor_failed', message: `Nothing was changed: ${why}` };
      return { status: 'stopped', applied: [], failed, oneUndoConfirmed: true };
    };
    if (isUnread) return nothingDone(SAVED_MEANWHILE);
    let next = await openPresentation(file.contents);
    const applied: object[] = [];
    let failed: object | null = null;
    for (const [index, operation] of operations.entries()) {
      try {
        // One after another, since an operation may need what an earlier one made. What it
        // returns, such as a new `slideId`, is merged into the receipt.
        applied.push({ index, op: operation.op, ...(await applyOperation(next, operation)) });
      } catch (error) {
        const code = error instanceof OperationFailure ? error.code : 'editor_failed';
        failed = { index, op: operation.op, code, message: messageOf(error) };
        // The spoilt copy is dropped and the operations before the failure run again on a new one:
        // if index 2 fails, 0 and 1 are repeated. The receipt keeps the results of the first run,
        // so an operation has to give the same ids when repeated.
        next = await openPresentation(file.contents);
        for (const done of operations.slice(0, index)) await applyOperation(next, done);
        break;
      }
    }
    try {
      if (applied.length > 0) await write(next, label);
    } catch (error) {
      return nothingDone(`the file could not be written. ${messageOf(error)}`);
    }
    return { status: failed ? 'stopped' : 'applied', applied, failed, oneUndoConfirmed: true };
  }

  const answers: Readonly<Record<string, (params: unknown) => unknown>> = {
    // The selected slide may have been deleted since, so it is looked up at the time of asking.
    [PRESENTATION_SELECTION]: () =>
      presentation.slides().some(({ slideId }) => slideId === selection?.slideId) ? selection : null,
    // The only answer that lifts the block on edits: the template or a picture doesn't give the
    // caller the new ids.
    [PRESENTATION_READ](params) {
      isUnread = false;
      return readSlides(presentation, presentationRequestSchemas[PRESENTATION_READ].parse(params));
    },
    [PRESENTATION_TEMPLATE]: () => readTemplate(presentation),
    [PRESENTATION_IMAGE](params) {
      const { slideId, maxSide } = presentationRequestSchemas[PRESENTATION_IMAGE].parse(params);
      return drawSlide(presentation, presentation.slide(slideId), maxSide);
    },
    [PRESENTATION_EDIT](params) {
      const { undoLabel, operations } = presentationRequestSchemas[PRESENTATION_EDIT].parse(params);
      return edit(undoLabel, operations);
    },
  };

  /** By its position, and a shape in it by its id. */
  const select = (text: string) => {
    // `3 12` means shape 12 on the third slide. Text that doesn't match makes the position NaN,
    // which finds no slide and ends in the same error as a number that is too high.
    const [, position, shapeId] = /^(\d+)(?:\s+(\d+))?$/.exec(text) ?? [];
    const slide = presentation.slides()[Number(position) - 1];
    if (!slide) throw new Error(`There are ${presentation.slides().length} slides.`);
    if (shapeId) findShape(slide, Number(shapeId));
    selection = { slideId: slide.slideId, ...(shapeId && { shapeId: Number(shapeId) }) };
    return `Slide ${position}${shapeId ? `, shape ${shapeId}` : ''} is selected.`;
  };

  return {
    get metrics() {
      return { slides: presentation.slides().length };
    },
    async answer(method, params) {
      const answer = answers[method];
      if (!answer) throw new RpcError(RPC_METHOD_NOT_FOUND, `PowerPoint does not know ${method}.`);
      await refresh();
      try {
        // The `await` matters: without it a rejected promise would leave this block before the
        // `catch` could turn it into an RPC error.
        return await answer(params);
      } catch (error) {
        if (error instanceof OperationFailure) throw new RpcError(RPC_INVALID_REQUEST, error.message);
        throw error;
      }
    },
    person: {
      select: { takes: 'SLIDE [SHAPE]', run: async (text) => select(text) },
      change: {
        takes: 'OLD => NEW',
        async run(text) {
          // `A => B` gives `A` and `B` without the spaces around the arrow.
          const [expected = '', replacement = ''] = text.split(/\s*=>\s*/);
          await refresh();
          const next = await openPresentation(file.contents);
          const bodies = next
            .slides()
            .flatMap(({ root }) => shapesIn(shapeTree(root)).map((one) => one.child('p:txBody')));
          // Every text contains the empty string, so an empty passage is ruled out. The first
          // match in slide order is taken.
          const body = bodies.find((one) => expected !== '' && one?.text.includes(expected));
          if (!body) throw new Error('No slide holds this text.');
          replaceText(body, expected, replacement);
          await write(next, 'Typing');
          return 'Changed.';
        },
      },
      undo: {
        takes: '',
        async run() {
          await refresh();
          // A foreign save found by the refresh has emptied the list, so there is nothing to undo
          // then.
          const last = undoable.at(-1);
          if (!last) return 'There is nothing to undo.';
          if ((await file.replace(last.before)) === 'changed') throw new Error('Another program has saved the file.');
          // Removed only after the file has been written, so that a failed undo can be tried
          // again.
          undoable.pop();
          presentation = await openPresentation(file.contents);
          shown = file.contents;
          return `Undone: ${last.label}.`;
        },
      },
    },
  };
}
