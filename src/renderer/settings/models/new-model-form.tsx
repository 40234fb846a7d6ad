/*
 * Draws the form for a new model from a draft that the parent keeps. Each edit goes up as a change
 * of one field and comes back in the next `draft`. The provider and scope in the draft are checked
 * against the present lists at each render, and the button works only when both exist and the
 * required texts are filled in.
 */
import { Button } from '../../kit/button.tsx';
import { ChoiceField, Labeled } from '../../kit/settings/setting-fields.tsx';
import type { GroupRecord } from '../../organisation/catalogue-records.ts';
import { BOX_SCOPE_OPTION, scopeOptions } from '../../organisation/record-scope.ts';

/**
 * The parent starts a new record from this. The scope is preset to the common place, while the
 * provider has to be chosen.
 */
export const EMPTY_DRAFT = {
  providerId: '',
  providerModelId: '',
  name: '',
  description: '',
  scope: BOX_SCOPE_OPTION,
};
/**
 * Derived from the empty draft, so a field added there belongs to the type as well.
 */
type ModelDraft = Readonly<typeof EMPTY_DRAFT>;

export interface Provider {
  readonly id: string;
  readonly name: string;
}

interface NewModelFormProps {
  readonly draft: ModelDraft;
  readonly providers: readonly Provider[];
  readonly groups: readonly GroupRecord[];
  readonly busy: boolean;
  /**
   * Gets only the field that changed, such as `name`; the rest of the draft is the parent's to
   * keep.
   */
  readonly onChange: (change: Partial<ModelDraft>) => void;
  readonly onCreate: () => void;
}

/**
 * Drawn in this order. `as const` keeps the first entries as exact keys, without which
 * `draft[field]` wouldn't type-check.
 */
const FIELDS = [
  ['providerModelId', 'Идентификатор у провайдера, например openai/gpt-5'],
  ['name', 'Название для сотрудников'],
  ['description', 'Описание (необязательно)'],
] as const;

export function NewModelForm({ draft, providers, groups, busy, onChange, onCreate }: NewModelFormProps) {
  const scopes = scopeOptions(groups);
  // A form may have waited for days: what was chosen in it may be gone.
  const hasProvider = providers.some(({ id }) => id === draft.providerId);
  // If the chosen department has been deleted, this is false: the picker falls back to its blank
  // option and the button stays off until another is picked. The draft isn't altered, so a choice
  // missing only because its list is still loading returns with the list.
  const hasScope = scopes.some(({ value }) => value === draft.scope);
  // Texts of nothing but spaces count as empty. The description isn't checked, as it is optional.
  const isIncomplete = !hasProvider || !hasScope || draft.providerModelId.trim() === '' || draft.name.trim() === '';
  return (
    <div className="flex flex-col gap-3">
      <ChoiceField
        label="Провайдер"
        autoFocus
        options={[
          { value: '', label: '— провайдер —' },
          ...providers.map(({ id, name }) => ({ value: id, label: name })),
        ]}
        value={hasProvider ? draft.providerId : ''}
        disabled={busy}
        onPick={(providerId) => onChange({ providerId })}
      />
      {FIELDS.map(([field, label]) => (
        <Labeled
          key={field}
          label={label}
          readOnly={busy}
          value={draft[field]}
          onChange={(text) => onChange({ [field]: text })}
        />
      ))}
      <ChoiceField
        label="Кому выдать модель"
        options={hasScope ? scopes : [{ value: '', label: '— кому —' }, ...scopes]}
        value={hasScope ? draft.scope : ''}
        disabled={busy}
        onPick={(scope) => onChange({ scope })}
      />
      <Button look="primary" size="small" off={busy || isIncomplete} onClick={onCreate} className="self-start">
        Добавить
      </Button>
    </div>
  );
}
