/*
 * Lays out the settings of the built-in browser, one row each, with the list of agent sites under
 * them. Picking how links open is saved at once, while signing out of sites first asks in a
 * dialog. That dialog, its button and the message of success all hang on the single `signOut`
 * state, and only the reason of a failure is kept apart.
 */
import { useState } from 'react';
import { LINK_OPENINGS, saveLinkOpening, useLinkOpening } from '../../answer/drawing/link-opening.ts';
import { Button } from '../../kit/button.tsx';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { OptionPicker } from '../../kit/option-picker.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { SettingRow } from '../../kit/settings/setting-fields.tsx';
import { bridge } from '../../page-bridge.ts';
import { AgentSitesList } from './agent-sites-list.tsx';

/**
 * Shown as plain text in its row; this tab offers no choice of it.
 */
const SEARCH_ENGINE = 'Яндекс';
const SIGN_OUT_OF_SITES_FAILED = 'Не удалось выйти из сайтов. Попробуйте ещё раз.';

/** The browser that is built into each chat. */
export function BrowserSettingsTab() {
  const linkOpening = useLinkOpening();
  // Goes from `idle` to `asking` on the click and to `busy` on the confirmation, then to `done`,
  // or back to `idle` after a failure. The dialog is up in `asking` and `busy`, so it stays while
  // the request runs.
  const [signOut, setSignOut] = useState<'idle' | 'asking' | 'busy' | 'done'>('idle');
  const [failure, setFailure] = useState<string | null>(null);

  const signOutOfSites = async () => {
    setSignOut('busy');
    setFailure(null);
    // Both ways to fail, a refusal and a rejected call, end as a text here, and null means
    // success; nothing is thrown past this line.
    const reason = await bridge()
      .browser.signOutOfSites()
      .then(
        (answer) => (answer.ok ? null : answer.reason),
        () => SIGN_OUT_OF_SITES_FAILED,
      );
    // A failure also closes the dialog, because its reason is shown in the notice behind it.
    setSignOut(reason === null ? 'done' : 'idle');
    setFailure(reason);
  };

  return (
    <div className="flex flex-col gap-4">
      <div className="-mt-3 divide-y divide-border">
        <SettingRow title="Открывать ссылки" hint="Ctrl-клик (на Mac — ⌘-клик) всегда открывает в обычном браузере">
          <OptionPicker
            label="Открывать ссылки"
            options={LINK_OPENINGS}
            value={linkOpening}
            onPick={(picked) => {
              // Looks the picked value up among the known options, so that one which isn't there
              // saves nothing.
              const choice = LINK_OPENINGS.find(({ value }) => value === picked);
              if (choice) saveLinkOpening(choice.value);
            }}
          />
        </SettingRow>
        <SettingRow title="Поисковая система" hint="Куда уходит запрос из адресной строки">
          <span className="text-muted-foreground">{SEARCH_ENGINE}</span>
        </SettingRow>
        <SettingRow
          title="Данные браузера"
          hint="Удалит куки и данные сайтов: вы выйдете из всех сайтов в браузере Orvanta"
        >
          <Button
            look="outline"
            size="small"
            off={signOut === 'busy'}
            onClick={() => setSignOut('asking')}
            className="text-destructive"
          >
            Выйти из всех сайтов
          </Button>
        </SettingRow>
        <AgentSitesList />
      </div>
      {signOut === 'done' && <AdminNotice tone="ok" message="Вы вышли из всех сайтов." />}
      <AdminNotice message={failure} />
      {(signOut === 'asking' || signOut === 'busy') && (
        <ConfirmDialog
          title="Выйти из всех сайтов?"
          body="Сайты во встроенном браузере забудут вас, и войти придётся заново. Вход в Orvanta останется."
          confirmLabel="Выйти"
          cancelLabel="Отмена"
          busy={signOut === 'busy'}
          onConfirm={signOutOfSites}
          onCancel={() => setSignOut('idle')}
        />
      )}
    </div>
  );
}
