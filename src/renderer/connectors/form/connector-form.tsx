/*
 * Shows one connector for editing, or an empty form for a new one, and hands the finished request
 * to its owner. The draft comes in through the props, each edit goes out as a partial change, and
 * the form keeps no copy of its own. On each render it works out the problems, the patch and the
 * change of scope anew from the draft and the records. These decide which messages are shown, how
 * many people are warned about and whether the button can be pressed.
 */
import { type ReactNode, useId } from 'react';
import type { ConnectorCreate, ConnectorUpdate } from '../../../contract/connectors.ts';
import { Button } from '../../kit/button.tsx';
import { AdminProgress } from '../../kit/progress-line.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { ChoiceField, Labeled } from '../../kit/settings/setting-fields.tsx';
import { Switch } from '../../kit/switch.tsx';
import type { GroupRecord, RecordScope } from '../../organisation/catalogue-records.ts';
import { PERSONAL_SCOPE_OPTION, scopeLabel, scopeOptions, scopeRefOf } from '../../organisation/record-scope.ts';
import { probeWords } from '../../wording/connector-probe.ts';
import type { ConnectorRecord } from '../connector-records.ts';
import { connectorCreateBody, connectorUpdateBody, scopeMoveOf } from './connector-bodies.ts';
import { type ConnectorChanges, type ConnectorDraft, oauthOnScreen } from './connector-draft.ts';
import { draftProblems, draftReady, type ProblemField } from './draft-problems.ts';
import { CHOICE_LABELS, SECRET_LABELS, TEXT_LABELS } from './field-labels.ts';
import { PersonalAccessEditor } from './personal-access-editor.tsx';
import { SealedSecret } from './sealed-secret.tsx';
import { useAffectedPeople } from './use-affected-people.ts';

interface ConnectorFormProps {
  /**
   * Fields show this and nothing else, so an edit is seen only after the owner has taken the
   * change in and passed a new draft.
   */
  readonly draft: ConnectorDraft;
  /** What the person has touched so far. */
  readonly changes: ConnectorChanges;
  /** As the server keeps it; null for a new connector. */
  readonly record: ConnectorRecord | null;
  /** As it was when the editing began. */
  readonly base: ConnectorRecord | null;
  /**
   * The departments that the choice of scope is built from.
   */
  readonly groups: readonly GroupRecord[];
  /**
   * Locks the fields and both buttons while it is true.
   */
  readonly busy: boolean;
  readonly progress: string | null;
  /**
   * Carries only the keys that one action touches, so the owner has to merge it into the earlier
   * changes and not replace them.
   */
  readonly onChange: (change: ConnectorChanges) => void;
  /**
   * The body is a patch when there is a record and a full one for a new connector. `move` is null
   * if the scope is the same, and also for a new connector, whose scope travels in its body.
   */
  readonly onSubmit: (body: ConnectorCreate | ConnectorUpdate, move: RecordScope | null) => void;
  readonly onCancel: () => void;
}

const CLIENT_ID_HINT =
  'Пусто — сервер попробует зарегистрироваться у стороннего сервиса сам; если тот так не умеет, проверка скажет, что личный вход не настроен';

/**
 * The values are those of `authMode` in the draft. The choice field's pick is narrowed before it
 * is passed on: whatever isn't `per_user` becomes `shared`.
 */
const AUTH_MODES = [
  { value: 'shared', label: 'Один общий ключ' },
  { value: 'per_user', label: 'Личный вход каждого сотрудника', hint: 'Каждый подключается сам, своим доступом' },
];

/** Everything that an administrator sets of one connector. Whoever shows it keeps the draft and sends it. */
export function ConnectorForm(props: ConnectorFormProps) {
  const { draft, changes, record, groups, busy, onChange, onSubmit } = props;
  // Without a remembered starting point the current record serves as one, and the patch then
  // compares the draft with that.
  const base = props.base ?? record;
  // Taken from the current record, not from the starting one. It also keeps the shared key's field
  // on the page under personal sign-in, so a key that is still saved can be replaced or removed
  // there.
  const secretSaved = record?.secretPresent === true;
  const problems = draftProblems(draft, secretSaved);
  // Differences are counted from `base`, while `record` supplies what others have changed since.
  // For a new connector this is null, and submitting then builds a full body.
  const patch = base && connectorUpdateBody(draft, base, record ?? base);
  const move = base && scopeMoveOf(draft, base);
  const affected = useAffectedPeople(record, patch);
  // A change of scope alone leaves the patch empty but `move` filled, so it can be saved, with
  // `{}` as the body. A new connector has no patch and never counts as unchanged.
  const isUnchanged = patch !== null && move === null && Object.keys(patch).length === 0;
  // Told only when the last probe failed; a new connector has had none.
  const probeError = record && !record.probeOk ? record.probeError : null;

  const problemOf = (key: keyof typeof TEXT_LABELS) => {
    // In a new connector a field's problem is told only after that field has been touched, so an
    // empty form doesn't open full of complaints. With a saved record it is told at once. The
    // button heeds every problem, told or not.
    const isTold = record !== null || key in changes;
    // Not every text field has an entry among the problems; those without one have nothing to
    // tell.
    return isTold && key in problems ? problems[key as ProblemField] : null;
  };
  // One key picks the label, the value, the problem and the name of the change, so a field can't
  // show one property and edit another.
  const textField = (key: keyof typeof TEXT_LABELS, hint = '', autoFocus = false): ReactNode => (
    <Labeled
      label={TEXT_LABELS[key]}
      hint={hint}
      autoFocus={autoFocus}
      value={draft[key]}
      readOnly={busy}
      problem={problemOf(key)}
      onChange={(text) => onChange({ [key]: text })}
    />
  );

  // The name takes the focus only in a new connector that nobody has touched yet. For both
  // secrets, typing lifts the mark for removal and removal empties the typed text, so a request
  // can't ask for both. The sign-in fields are shown under the same `oauthOnScreen` test that
  // decides whether they are sent.
  return (
    <div className="flex flex-col gap-5">
      {probeError && (
        <div>
          <AdminNotice message={`Последняя проверка не прошла: ${probeWords(probeError)}`} />
        </div>
      )}
      {textField('name', '', record === null && Object.keys(changes).length === 0)}
      {textField('slug', 'По нему называются инструменты коннектора: латиница, цифры и подчёркивание')}
      {textField('description')}
      {textField('url')}
      {textField('headerNames', 'Здесь только имена заголовков; значение подставляется из ключа')}
      {textField('timeoutMs', 'Пусто — срок по умолчанию')}
      <ChoiceField
        label={CHOICE_LABELS.authMode}
        options={AUTH_MODES}
        value={draft.authMode}
        disabled={busy}
        onPick={(mode) => onChange({ authMode: mode === 'per_user' ? mode : 'shared' })}
      />
      {draft.authMode === 'per_user' && (
        <PersonalAccessEditor
          scheme={draft.scheme}
          fields={draft.schemeFields}
          url={draft.url}
          urlReady={problems.url === null}
          warnings={problems.scheme}
          busy={busy}
          onChange={onChange}
          oauth={
            oauthOnScreen(draft) && (
              <>
                {textField('oauthClientId', CLIENT_ID_HINT)}
                <SealedSecret
                  label={SECRET_LABELS.oauthClientSecret}
                  text={draft.oauthClientSecret}
                  hint={record?.oauthClientSecretHint ?? null}
                  busy={busy}
                  saved={record?.oauthClientSecretPresent === true}
                  replacing={draft.oauthClientSecretReplacing}
                  cleared={draft.oauthClientSecretCleared}
                  onReplace={() => onChange({ oauthClientSecretReplacing: true })}
                  onType={(text) => onChange({ oauthClientSecret: text, oauthClientSecretCleared: false })}
                  onClear={() => onChange({ oauthClientSecretCleared: true, oauthClientSecret: '' })}
                  onKeep={() => onChange({ oauthClientSecretCleared: false, oauthClientSecretReplacing: false })}
                />
                {textField('oauthScope')}
                {textField('oauthAuthorizationEndpoint', 'Заполняется, если сервис не публикует свои адреса сам')}
                {textField('oauthTokenEndpoint')}
              </>
            )
          }
        />
      )}
      {(draft.authMode === 'shared' || secretSaved || draft.secretCleared) && (
        <SealedSecret
          label={SECRET_LABELS.secret}
          text={draft.secret}
          hint={record?.secretHint ?? null}
          busy={busy}
          saved={secretSaved}
          replacing={draft.secretReplacing}
          cleared={draft.secretCleared}
          onReplace={() => onChange({ secretReplacing: true })}
          onType={(text) => onChange({ secret: text, secretCleared: false })}
          onClear={() => onChange({ secretCleared: true, secret: '' })}
          onKeep={() => onChange({ secretCleared: false, secretReplacing: false })}
        />
      )}
      <ChoiceField
        label={CHOICE_LABELS.scopeOption}
        hint="Личной полки у коннекторов нет: список один на всех, подключается каждый сам"
        options={scopesWith(draft.scopeOption, groups)}
        value={draft.scopeOption}
        disabled={busy}
        onPick={(scopeOption) => onChange({ scopeOption })}
      />
      <EnabledSwitch checked={draft.enabled} disabled={busy} onChange={(enabled) => onChange({ enabled })} />
      {affected > 0 && (
        <p role="status" className="rounded-control bg-muted px-3 py-2 text-small">
          Подключённых людей: {affected}. После сохранения им придётся ввести данные заново: у них появится статус
          «Нужно обновить данные».
        </p>
      )}
      <div className="flex flex-wrap items-center gap-3">
        <Button
          look="primary"
          off={busy || !draftReady(problems) || isUnchanged}
          onClick={() => onSubmit(patch ?? connectorCreateBody(draft), move)}
        >
          {record ? 'Сохранить' : 'Добавить'}
        </Button>
        <Button off={busy} onClick={props.onCancel}>
          Отмена
        </Button>
        <AdminProgress message={props.progress} />
      </div>
    </div>
  );
}

/** The current scope is always among them, also where its department isn't known. */
function scopesWith(current: string, groups: readonly GroupRecord[]) {
  const options = scopeOptions(groups);
  // A scope whose department isn't in the list, say `hr`, is added as an option of its own;
  // without it the field would hold a value that none of its options has. The personal scope is
  // not added this way.
  const isKnown = current === PERSONAL_SCOPE_OPTION || options.some(({ value }) => value === current);
  return isKnown ? options : [...options, { value: current, label: scopeLabel(scopeRefOf(current), groups) }];
}

interface EnabledSwitchProps {
  readonly checked: boolean;
  readonly disabled: boolean;
  readonly onChange: (checked: boolean) => void;
}

function EnabledSwitch({ checked, disabled, onChange }: EnabledSwitchProps) {
  // Gives each switch an id of its own, so the label beside it stays tied to it even with several
  // such forms on one page.
  const id = useId();
  return (
    <div className="flex items-center gap-2.5">
      <Switch aria-labelledby={id} checked={checked} disabled={disabled} onCheckedChange={onChange} />
      <span id={id}>{CHOICE_LABELS.enabled}</span>
    </div>
  );
}
