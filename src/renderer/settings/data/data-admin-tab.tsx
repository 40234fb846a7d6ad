/*
 * Shows the organisation's data policy and saves changes to it: switches go out at once, numbers
 * wait for the save button. What the person types is kept apart and laid over the texts of the
 * saved policy, so an untouched field follows the policy. The numbers pass through checkDraft, and
 * an update that shortens a storage term is held until a dialog confirms it. Both ways end in
 * `save`, which clears the typed texts only after the answer has been accepted.
 */
import { useState } from 'react';
import { type DataPolicyPatch, dataPolicyViewSchema } from '../../../contract/data-policy.ts';
import { Button } from '../../kit/button.tsx';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { AdminEmpty, AdminSection } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { useUnsaved } from '../../kit/settings/leave-guard.tsx';
import { SettingRow } from '../../kit/settings/setting-fields.tsx';
import { Switch } from '../../kit/switch.tsx';
import { Input } from '../../kit/text-field.tsx';
import { useAdminChanges } from '../../organisation/use-admin-changes.ts';
import { useAdminList } from '../../organisation/use-admin-list.ts';
import { checkDraft, defaultOf, draftOf, FIELD_NAMES, FIELDS, type PolicyDraft } from './data-policy-draft.ts';
import { ExportJournal } from './export-journal.tsx';

/**
 * Each `field` is a key of the policy and of the update alike. `as const` keeps these names
 * literal, without which view[field] wouldn't type-check.
 */
const SWITCHES = [
  {
    field: 'htmlRowsForbidden',
    title: 'Запретить HTML с данными',
    hint: 'Дашборд сохраняется в HTML только с итогами, без строк наборов',
    turnedOn: 'HTML с данными запрещён',
    turnedOff: 'HTML с данными разрешён',
  },
  {
    field: 'recordsExportForbidden',
    title: 'Запретить выгрузку записей',
    hint: 'Кнопка «Скачать XLSX» у записей за точкой откажет; смотреть записи можно по-прежнему',
    turnedOn: 'Выгрузка записей запрещена',
    turnedOff: 'Выгрузка записей разрешена',
  },
  {
    field: 'failureReporterEnabled',
    title: 'Собирать сбои чатов',
    hint: 'Сервер считает падения инструментов в чатах и отмечает случаи для разбора. Временные чаты не разбираются',
    turnedOn: 'Сбор сбоев включён',
    turnedOff: 'Сбор сбоев выключен',
  },
] as const;

/**
 * A body that doesn't fit the schema gives null instead of throwing.
 */
const readPolicy = (body: unknown) => dataPolicyViewSchema.safeParse(body).data ?? null;

/** What people may take away, how long things are kept and how much each person may use. */
export function DataAdminTab() {
  const policy = useAdminList('dataPolicyGet', readPolicy);
  const { busy, notice, run } = useAdminChanges(policy.reread);
  // Words about the last success. They are shown only while there is no error message, and the
  // next save clears them.
  const [done, setDone] = useState<string | null>(null);
  /** The fields that the person has written in since the policy was last saved. */
  const [typed, setTyped] = useState<Partial<PolicyDraft>>({});
  // An update that waits for confirmation; the dialog is open while this is set. It is fixed at
  // the click, so what gets confirmed is exactly what was checked.
  const [held, setHeld] = useState<DataPolicyPatch | null>(null);

  const view = policy.value;
  const saved = view && draftOf(view);
  // Compares trimmed text, so ' 60 ' over a saved '60' is no change. An emptied field does count,
  // since ?? passes over undefined but not over ''.
  const isChanged = saved !== null && FIELD_NAMES.some((name) => (typed[name] ?? saved[name]).trim() !== saved[name]);
  // Stands before the early return below because a hook has to run on every render; until the
  // policy is there, isChanged is false.
  useUnsaved(isChanged);
  // The outcome of a change comes before a failure to load.
  const message = notice ?? policy.failure;
  if (!view) {
    return message === null ? <AdminEmpty>Загружаю настройки…</AdminEmpty> : <AdminNotice message={message} />;
  }
  // Closes the dialog and drops the old message before the request goes out. If the request fails,
  // the typed texts stay for another try.
  const save = (update: DataPolicyPatch, words: string) => {
    setDone(null);
    setHeld(null);
    void run('dataPolicyUpdate', { body: update }, ({ value }) => {
      // When the returned policy isn't taken, neither the typed texts are cleared nor success
      // announced.
      if (!policy.show(value)) return;
      setTyped({});
      setDone(words);
    });
  };
  const saveNumbers = (update: DataPolicyPatch) => save(update, 'Сроки и квоты сохранены');
  // Typed texts win over saved ones, an empty one included: it means a return to the default.
  const draft = { ...draftOf(view), ...typed };
  // Runs on each render, so the message follows the typing and the button never acts on an old
  // check.
  const check = checkDraft(view, draft);

  // The number fields are read-only while busy, so nothing can be typed that the clearing after a
  // save would then wipe.
  return (
    <div className="flex flex-col gap-6">
      <AdminSection title="Выгрузки">
        <div>
          {SWITCHES.map(({ field, title, hint, turnedOn, turnedOff }) => (
            <SettingRow key={field} title={title} hint={hint}>
              <Switch
                aria-label={title}
                checked={view[field]}
                disabled={busy}
                onCheckedChange={(on) => save({ [field]: on }, on ? turnedOn : turnedOff)}
              />
            </SettingRow>
          ))}
        </div>
      </AdminSection>
      <AdminSection title="Сроки хранения и квоты">
        {FIELD_NAMES.map((name) => (
          <div key={name} className="flex items-center justify-between gap-6">
            <label htmlFor={`policy-${name}`}>{FIELDS[name].label}</label>
            <Input
              id={`policy-${name}`}
              className="h-9 w-[min(16rem,45%)] shrink-0"
              inputMode="numeric"
              placeholder={`по умолчанию: ${defaultOf(view, name)}`}
              readOnly={busy}
              value={draft[name]}
              onChange={({ target }) => setTyped({ ...typed, [name]: target.value })}
            />
          </div>
        ))}
        <div className="flex items-center justify-between gap-6">
          <p role="status" className="text-small text-destructive">
            {!check.ok && check.message}
          </p>
          <Button
            look="primary"
            size="small"
            off={busy || !check.ok || !isChanged}
            onClick={() => check.ok && (check.shortened ? setHeld(check.update) : saveNumbers(check.update))}
          >
            Сохранить
          </Button>
        </div>
      </AdminSection>
      <ExportJournal />
      <AdminNotice message={message ?? done} tone={message === null ? 'ok' : 'error'} />
      {held && (
        <ConfirmDialog
          title="Сократить срок хранения?"
          body="Файлы, чей новый срок уже прошёл, уйдут в корзину или удалятся при ближайшем ежедневном проходе. Удалённое из корзины не вернуть."
          confirmLabel="Сократить"
          cancelLabel="Отмена"
          destructive
          busy={busy}
          onConfirm={() => saveNumbers(held)}
          onCancel={() => setHeld(null)}
        />
      )}
    </div>
  );
}
