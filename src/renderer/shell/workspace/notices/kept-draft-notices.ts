/*
 * Shows a toast for each settings form that has a draft kept under the person's id, provided that
 * their role may manage the catalogue. The table ties a form to its title and to the tab that the
 * toast's button opens.
 */
import { useEffect } from 'react';
import { toast } from '../../../kit/toast-store.ts';
import { canManageCatalog } from '../../../organisation/catalogue-records.ts';
import { usePerson } from '../../../organisation/person.ts';
import { openSettings } from '../../../settings/settings-opening.ts';
import type { SettingsTabId } from '../../../settings/settings-tabs.ts';
import { type DraftForm, keptDraft } from '../../../state/kept-drafts.ts';

const KEPT: readonly (readonly [DraftForm, SettingsTabId, title: string])[] = [
  ['preset', 'presets-admin', 'Правки пресета не сохранены'],
  ['connector', 'connectors', 'Правки коннектора не сохранены'],
  ['person', 'users', 'Новый сотрудник не заведён'],
  ['department', 'groups', 'Новый отдел не заведён'],
  ['model', 'models-admin', 'Новая модель не добавлена'],
];

/** Leads back to what was being written in the settings when the sign-in ended, or the program did. */
export function useKeptDraftNotices(): void {
  const person = usePerson();
  // Without the right role there is no id, and the effect ends before any draft is looked up.
  const id = canManageCatalog(person?.role ?? null) ? person?.id : null;
  // Depends on the id alone, so a renewed person record with the same id and rights doesn't repeat
  // the toasts.
  useEffect(() => {
    if (!id) return;
    for (const [form, tab, title] of KEPT) {
      if (keptDraft(id, form) === null) continue;
      const action = { label: 'Открыть', onClick: () => openSettings({ tab }) };
      toast({ title, description: 'Написанное ждёт вас в настройках.', action });
    }
  }, [id]);
}
