import type { AskedQuestion } from '../question-request.ts';

/** How far the person has come with an ask. */
export interface QuestionProgress {
  /** The question shown, from 0. */
  readonly step: number;
  /** For each question the labels picked, in the order of picking. */
  readonly answers: readonly (readonly string[])[];
  /** For each question what was typed. */
  readonly typed: readonly string[];
  /** The row that the keys act on: the options, then the free answer. */
  readonly focus: number;
  /** The field of the free answer has the keyboard. */
  readonly editing: boolean;
}

type Answers = readonly (readonly string[])[];
type AnswerRules = Pick<AskedQuestion, 'multiple' | 'custom'>;

type StepResult =
  { readonly type: 'next'; readonly progress: QuestionProgress } | { readonly type: 'done'; readonly answers: Answers };

export const startProgress = (count: number): QuestionProgress => ({
  step: 0,
  answers: Array.from({ length: count }, () => []),
  typed: Array.from({ length: count }, () => ''),
  focus: 0,
  editing: false,
});

export const pickedAt = ({ answers }: QuestionProgress, index: number): readonly string[] => answers[index] ?? [];
export const typedAt = ({ typed }: QuestionProgress, index: number): string => typed[index] ?? '';

export function toggleOption(progress: QuestionProgress, question: AnswerRules, label: string): QuestionProgress {
  const { step, answers } = progress;
  const before = pickedAt(progress, step);
  const others = before.filter((picked) => picked !== label);
  const picked = others.length < before.length ? others : question.multiple ? [...before, label] : [label];
  return { ...progress, answers: answers.with(step, picked) };
}

export const setTyped = (progress: QuestionProgress, text: string): QuestionProgress => ({
  ...progress,
  typed: progress.typed.with(progress.step, text),
});

export const setEditing = (progress: QuestionProgress, editing: boolean): QuestionProgress => ({
  ...progress,
  editing,
});

export const focusOption = (progress: QuestionProgress, index: number): QuestionProgress => ({
  ...progress,
  focus: Math.max(0, index),
});

export const moveFocus = (progress: QuestionProgress, delta: number, rowCount: number): QuestionProgress =>
  focusOption(progress, Math.min(progress.focus + delta, rowCount - 1));

/** Whether the question has an answer. */
export function canAdvance(progress: QuestionProgress, { custom }: AnswerRules): boolean {
  const { step } = progress;
  return pickedAt(progress, step).length > 0 || (custom && typedAt(progress, step).trim() !== '');
}

const moveTo = (progress: QuestionProgress, step: number): QuestionProgress => ({
  ...progress,
  step,
  focus: 0,
  editing: false,
});

export const back = (progress: QuestionProgress): QuestionProgress => moveTo(progress, Math.max(0, progress.step - 1));

/** A question that is skipped keeps what was picked or typed there. */
export function advance(progress: QuestionProgress, total: number): StepResult {
  const next = progress.step + 1;
  return next >= total
    ? { type: 'done', answers: collected(progress) }
    : { type: 'next', progress: moveTo(progress, next) };
}

/** Each question's picks, then what was typed there. */
export function collected(progress: QuestionProgress): Answers {
  return progress.answers.map((picked, index) => {
    const typed = typedAt(progress, index).trim();
    return typed === '' ? picked : [...picked, typed];
  });
}
