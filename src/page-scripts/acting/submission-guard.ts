import { definePageGlobal, pageGlobal, type SubmissionGuard } from '../runtime/page-globals.ts';

/** Time for the person's press to arrive. */
const PERSON_MS = 1000;
const MAX_FRAME_DEPTH = 16;

/**
 * Run before the agent acts: whatever its input sends in this page is stopped, until `letPersonAct`. `whose-hand.ts`
 * names the other nets, and what they let through.
 */
export function guardSubmissions(): void {
  const guard = ownGuard();
  watchWindow(window, guard, 0);
  guard.armed = true;
  guard.personUntil = 0;
}

/**
 * Run and awaited before each press or key of the person is passed on: to a page both hands look the same, so only the
 * main process can say whose the next input is.
 */
export function letPersonAct(): void {
  const guard = ownGuard();
  guard.armed = false;
  guard.personUntil = performance.now() + PERSON_MS;
}

/** For each input of the agent: one that it asked for before it heard of the person's changes nothing. */
export function raiseGuard(): void {
  const guard = pageGlobal('__orvantaPageGuard');
  if (guard && performance.now() >= guard.personUntil) guard.armed = true;
}

/** Whether what a person could have done was done by the person. */
export const isPersonActing = () => !pageGlobal('__orvantaPageGuard')?.armed;

function ownGuard(): SubmissionGuard {
  const known = pageGlobal('__orvantaPageGuard');
  if (known) return known;
  const guard: SubmissionGuard = { armed: false, personUntil: 0, documents: new WeakSet() };
  definePageGlobal('__orvantaPageGuard', guard);
  return guard;
}

function watchWindow(view: Window, guard: SubmissionGuard, depth: number): void {
  const document = documentOf(view);
  if (!document) return;
  // A frame keeps its window when it goes to another page, but not what listens there.
  if (!guard.documents.has(document)) {
    guard.documents.add(document);
    view.addEventListener(
      'submit',
      (submission) => {
        if (!guard.armed) return;
        submission.preventDefault();
        submission.stopImmediatePropagation();
      },
      { capture: true },
    );
  }
  if (depth < MAX_FRAME_DEPTH)
    for (let index = 0; index < view.length; index++) {
      const frame = view[index];
      if (frame) watchWindow(frame, guard, depth + 1);
    }
}

/** Null for a page of another site. */
function documentOf(view: Window): Document | null {
  try {
    return view.document;
  } catch {
    return null;
  }
}
