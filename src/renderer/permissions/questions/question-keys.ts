/*
 * Translates a key pressed in the question panel into an action, and changes nothing itself. While
 * the person writes an answer of their own, only Enter and Escape have a meaning, so digits,
 * spaces and arrows stay with the text.
 */
import type { AskedQuestion } from '../question-request.ts';
import { canAdvance, type QuestionProgress } from './question-progress.ts';

export type QuestionKeyAction =
  | { readonly type: 'none' | 'advance' | 'skip' | 'back' | 'edit' | 'stop-editing' }
  | { readonly type: 'move'; readonly delta: number }
  | { readonly type: 'toggle'; readonly row: number }
  /** Picks the only answer, and goes on. */
  | { readonly type: 'answer'; readonly row: number };

const NONE = { type: 'none' } as const;
const DIGIT = /^[1-9]$/;

/** What a key does within the rows of a question. Tab goes on to the free answer and the buttons by itself. */
export function questionKeyAction(key: string, progress: QuestionProgress, question: AskedQuestion): QuestionKeyAction {
  const advance = canAdvance(progress, question) ? ({ type: 'advance' } as const) : NONE;
  if (progress.editing) {
    if (key === 'Enter') return advance;
    return key === 'Escape' ? { type: 'stop-editing' } : NONE;
  }
  // '3' means row 2. Where several answers are possible it only toggles the row, otherwise it
  // answers and goes on.
  if (DIGIT.test(key)) return rowAction(Number(key) - 1, question, question.multiple ? 'toggle' : 'answer');
  switch (key) {
    case 'ArrowDown':
      return { type: 'move', delta: 1 };
    case 'ArrowUp':
      return { type: 'move', delta: -1 };
    case ' ':
      return rowAction(progress.focus, question, 'toggle');
    case 'Enter':
    case 'ArrowRight':
      return advance;
    case 'ArrowLeft':
      return { type: 'back' };
    case 'Escape':
      return { type: 'skip' };
    default:
      return NONE;
  }
}

function rowAction(row: number, { options, custom }: AskedQuestion, type: 'toggle' | 'answer'): QuestionKeyAction {
  if (row < options.length) return { type, row };
  // The row after the last option is the free answer: with three options and `custom`, row 3 edits
  // and row 4 does nothing.
  return custom && row === options.length ? { type: 'edit' } : NONE;
}
