/*
 * Shows the question that is being asked as a dialog, or nothing when there is none. Either button
 * calls the question's `answer`, which clears the state and thereby takes the dialog away.
 */
import { focusComposer } from '../../../composer/focus-composer.ts';
import { ConfirmDialog } from '../../../kit/dialogs/confirm-dialog.tsx';
import { useSelected } from '../../../state/use-selected.ts';
import type { Questions } from './questions.ts';

export function QuestionDialog({ questions }: { questions: Questions }) {
  const asked = useSelected(questions, (state) => state.asked);
  if (!asked) return null;
  const { answer, ...question } = asked;
  return (
    <ConfirmDialog
      {...question}
      busy={false}
      onConfirm={() => answer(true)}
      onCancel={() => answer(false)}
      returnFocus={focusComposer}
    />
  );
}
