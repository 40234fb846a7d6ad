/*
 * Draws the models tab: a form for a new model that can be unfolded, the catalogue with its rows,
 * and the questions asked before a model is moved or deleted. Models, providers, people and
 * departments are read separately, and grants are looked up by model id. Changes to the models go
 * through one `run`, whose `busy` holds back the controls and whose `notice` comes before any
 * failure to read. A row only reports a move or a deletion: it is first kept in state, then
 * confirmed in a dialog, and only then sent.
 */
import { useRef, useState } from 'react';
import { AddButton } from '../../kit/add-button.tsx';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { AdminEmpty, AdminList, AdminSection } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { GuardedArea, useAreaGuard } from '../../kit/settings/leave-guard.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import {
  type ModelRecord,
  readGroups,
  readList,
  readModels,
  readNamed,
  readUsers,
} from '../../organisation/catalogue-records.ts';
import { type GrantsLoad, grantsNote } from '../../organisation/grants.ts';
import { RecordAccess } from '../../organisation/record-access.tsx';
import { scopeLabel, scopeRefOf } from '../../organisation/record-scope.ts';
import { useAdminChanges } from '../../organisation/use-admin-changes.ts';
import { useAdminList } from '../../organisation/use-admin-list.ts';
import { useGrants } from '../../organisation/use-grants.ts';
import { useNewRecord } from '../use-new-record.ts';
import { ModelRow } from './model-row.tsx';
import { ModelWindowEditor } from './model-window-editor.tsx';
import { EMPTY_DRAFT, NewModelForm, type Provider } from './new-model-form.tsx';

/**
 * Stands outside the component, so `useAdminList` is given the same function at each render.
 */
const readProviders = (body: unknown): readonly Provider[] => readList(body, 'providers', readNamed);

interface ModelsAdminTabProps {
  /** Whoever is signed in. */
  readonly selfId: string | null;
}

/** The models that people chat with, or that write down what they say. */
export function ModelsAdminTab({ selfId }: ModelsAdminTabProps) {
  const models = useAdminList('modelsList', readModels);
  const providers = useAdminList('providersList', readProviders);
  const people = useAdminList('usersList', readUsers);
  const departments = useAdminList('groupsList', readGroups);
  // A function from a model's id to the state of its grants. The row, the access editor and both
  // dialogs ask it, so they agree on what is known.
  const grantsOf = useGrants('modelGrants', models.value);
  const changes = useAdminChanges(models.reread);
  const { busy, notice, run } = changes;
  const added = useNewRecord({ form: 'model', selfId, empty: EMPTY_DRAFT });
  // One id for the whole list: opening a model closes the one that was open, along with whatever
  // was typed in it. Hence `leave` around the change below.
  const [openId, setOpenId] = useState<string | null>(null);
  const [leaving, setLeaving] = useState<ModelRecord | null>(null);
  // The model with the option picked for it. Nothing is sent yet, and the picker keeps showing the
  // present place because its value comes from the model; cancelling needs nothing undone.
  const [moving, setMoving] = useState<{ readonly model: ModelRecord; readonly option: string } | null>(null);
  const tab = useRef<HTMLDivElement>(null);
  useKeptFocus(tab, 'button', 'li');
  // Whoever closes a model's row may take what they have typed there for saved.
  const { leave, question, note } = useAreaGuard();

  // Empty arrays stand in for lists that aren't there, so the code below needs no null checks.
  // They can't tell "none" from "not yet"; `isKnown` does that for the departments.
  const [users, groups] = [people.value ?? [], departments.value ?? []];
  // Without the departments every model of theirs would seem to be nobody's for a moment.
  const isKnown = departments.value !== null || departments.failure !== null;
  // The models wait until the departments have arrived or failed. A failure counts too, or the
  // catalogue would stay hidden for good when only the departments can't be read.
  const list = isKnown ? models.value : null;

  // Turns the form's texts into a request. They are trimmed only here, so spaces can be typed
  // freely; a description of nothing but spaces becomes null, and the picked option becomes a
  // scope.
  const create = () => {
    const { providerId, providerModelId, name, description, scope } = added.texts;
    const body = {
      ...{ providerId, providerModelId: providerModelId.trim(), name: name.trim() },
      ...{ description: description.trim() || null, scope: scopeRefOf(scope) },
    };
    // `end` is the callback rather than a call of its own, so the draft isn't given up before the
    // request has been answered.
    void run('modelCreate', { body }, added.end);
  };
  // Sends just the fields it is given: `enabled` alone from the switch, both token limits from the
  // window editor.
  const update = ({ id }: ModelRecord, body: Partial<ModelRecord>) => void run('modelUpdate', { params: { id }, body });
  // Closes the question first. The callback then clears `openId` only if the deleted model is
  // still the open one, so a row opened in the meantime stays open.
  const remove = ({ id }: ModelRecord) => {
    setLeaving(null);
    void run('modelDelete', { params: { id } }, () => setOpenId((open) => (open === id ? null : open)));
  };
  // Reached only from the confirmed question. Moving is a request of its own, not an update of the
  // scope, and the picker's option is turned into a scope here.
  const move = ({ id }: ModelRecord, option: string) => {
    setMoving(null);
    void run('modelMove', { params: { id }, body: { scope: scopeRefOf(option) } });
  };

  // Only one message is shown: the notice of the last change, else the first failure in this
  // order. If the models and the people both fail, the models' message is seen.
  const failures = [models, providers, people, departments].map(({ failure }) => failure);
  // Three parts of the guard belong together here: `note` goes to the area around the window
  // editor, `leave` wraps the opening and closing of rows, and `question` has to be drawn, or a
  // step that is held back could never be confirmed. The editor itself appears for chat models
  // only.
  return (
    <div ref={tab} className="flex flex-col gap-6">
      <AdminSection
        title="Новая модель"
        action={
          <AddButton label="Добавить" isOpen={added.isOpen} off={busy} onClick={() => added.open(!added.isOpen)} />
        }
      >
        {added.isOpen && (
          <NewModelForm
            draft={added.texts}
            providers={providers.value ?? []}
            groups={groups}
            busy={busy}
            onChange={added.write}
            onCreate={create}
          />
        )}
      </AdminSection>
      <AdminSection title={list ? `Каталог · ${list.length}` : 'Каталог'}>
        {!list && models.failure === null && <AdminEmpty>Загружаем…</AdminEmpty>}
        {list?.length === 0 && <AdminEmpty>Каталог пуст</AdminEmpty>}
        <AdminList>
          {list?.map((model) => (
            <ModelRow
              key={model.id}
              model={model}
              grants={grantsOf(model.id)}
              groups={groups}
              users={users}
              busy={busy}
              isOpen={model.id === openId}
              onOpen={(open) => leave(() => setOpenId(open ? model.id : null))}
              onMove={(option) => setMoving({ model, option })}
              onEnabled={(enabled) => update(model, { enabled })}
              onDelete={() => setLeaving(model)}
            >
              {model.kind === 'chat' && (
                <GuardedArea value={note}>
                  <ModelWindowEditor model={model} busy={busy} onSave={(saved) => update(model, saved)} />
                </GuardedArea>
              )}
              <RecordAccess kind="model" record={model} grants={grantsOf(model.id)} {...{ users, groups, changes }} />
            </ModelRow>
          ))}
        </AdminList>
      </AdminSection>
      <AdminNotice message={notice ?? failures.find(Boolean) ?? null} />
      {question}
      {leaving && (
        <ConfirmDialog
          title={`Удалить «${leaving.name}» из каталога?`}
          body={lossOf(grantsOf(leaving.id))}
          confirmLabel="Удалить"
          cancelLabel="Отмена"
          busy={busy}
          onConfirm={() => remove(leaving)}
          onCancel={() => setLeaving(null)}
        />
      )}
      {moving && (
        <ConfirmDialog
          title={`Перенести «${moving.model.name}»?`}
          body={`Модель переедет: ${scopeLabel(moving.model.scope, groups, users)} → ${scopeLabel(scopeRefOf(moving.option), groups)}. Кто не попадает в новое место — перестанет считать на ней сразу, включая уже открытые чаты.${grantsNote(moving.model.scope, grantsOf(moving.model.id))}`}
          confirmLabel="Перенести"
          cancelLabel="Отмена"
          busy={busy}
          onConfirm={() => move(moving.model, moving.option)}
          onCancel={() => setMoving(null)}
        />
      )}
    </div>
  );
}

/**
 * Names a number only when the grants are known and there are some: three of them give "3". While
 * they load, after a failure, or with none, the general sentence is used, so the dialog doesn't
 * claim a count it can't vouch for.
 */
const lossOf = (grants: GrantsLoad) =>
  grants.state === 'ready' && grants.list.length > 0
    ? `Вместе с ней пропадут выданные доступы: ${grants.list.length}.`
    : 'Запись пропадёт из каталога, и модель перестанет быть доступна.';
