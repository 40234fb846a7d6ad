/*
 * Asks the person whether the assistant may work under a folder's own rules, and lists what these
 * weaken. The request lives in `folderConsent`: the dialog appears while one is asked there, and
 * each button hands its yes or no to that request's `answer`.
 */
import ShieldQuestionMark from 'lucide-react/icons/shield-question-mark';
import { shownName } from '../../../../shared/hidden-characters.ts';
import { Button } from '../../../kit/button.tsx';
import { RequestDialog } from '../../../permissions/dialogs/request-dialog.tsx';
import { useSelected } from '../../../state/observable.ts';
import type { FolderConsent } from '../asked-folder-consent.ts';

/** Stands over the chat like the agent's other requests: it waits for whoever writes there. */
export function FolderConsentDialog({ folderConsent }: { readonly folderConsent: FolderConsent }) {
  const asked = useSelected(folderConsent, (state) => state.asked);
  if (!asked) return null;
  const { consent, answer } = asked;
  // Keyed by the consent's state, so a question about another state mounts a new dialog instead of
  // going on in the one already open.
  return (
    <RequestDialog
      key={consent.state}
      icon={ShieldQuestionMark}
      title="Папка меняет правила работы ассистента"
      busy={false}
      refuseLabel="Отмена"
      onRefuse={() => answer(false)}
      allow={
        <Button look="primary" onClick={() => answer(true)}>
          Работать с этими правилами
        </Button>
      }
    >
      <p>
        В этой папке: {consent.weakenings.map(shownName).join('; ')}. Правила папки сильнее наших — согласие действует,
        пока они не изменятся, и не переживает перезапуск приложения.
      </p>
    </RequestDialog>
  );
}
