/*
 * Shows the question that waits in the consent store, if there is one, and passes the person's
 * choice back to it through the question's own answer function.
 */
import ShieldQuestionMark from 'lucide-react/icons/shield-question-mark';
import { Button } from '../../../kit/button.tsx';
import { RequestDialog } from '../../../permissions/dialogs/request-dialog.tsx';
import { useSelected } from '../../../state/observable.ts';
import type { TaskConsent } from '../folder-consent.ts';

/** Stands over the chat like the agent's other requests: it waits for whoever writes there. */
export function TaskConsentDialog({ consent }: { readonly consent: TaskConsent }) {
  const asked = useSelected(consent, (state) => state.asked);
  // Without a question nothing is drawn. The dialog keeps no state of its own, so it goes when the
  // store drops the question.
  if (!asked) return null;
  const { title, body, confirmLabel, cancelLabel, answer } = asked;
  return (
    <RequestDialog
      icon={ShieldQuestionMark}
      title={title}
      busy={false}
      refuseLabel={cancelLabel}
      onRefuse={() => answer(false)}
      allow={
        <Button look="primary" onClick={() => answer(true)}>
          {confirmLabel}
        </Button>
      }
    >
      <p>{body}</p>
    </RequestDialog>
  );
}
