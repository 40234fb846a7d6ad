import { Button } from '../../kit/button.tsx';
import { Select } from '../../kit/select.tsx';
import { Input } from '../../kit/text-field.tsx';
import type { GroupRecord } from '../../organisation/catalogue-records.ts';
import { BOX_SCOPE_OPTION, scopeOptions } from '../../organisation/record-scope.ts';

export const EMPTY_DRAFT = {
  providerId: '',
  providerModelId: '',
  name: '',
  description: '',
  scope: BOX_SCOPE_OPTION,
};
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
  readonly onChange: (change: Partial<ModelDraft>) => void;
  readonly onCreate: () => void;
}

const FIELDS = [
  ['providerModelId', 'Идентификатор у провайдера, например openai/gpt-5'],
  ['name', 'Название для сотрудников'],
  ['description', 'Описание (необязательно)'],
] as const;

export function NewModelForm({ draft, providers, groups, busy, onChange, onCreate }: NewModelFormProps) {
  const scopes = scopeOptions(groups);
  // A form may have waited for days: what was chosen in it may be gone.
  const hasProvider = providers.some(({ id }) => id === draft.providerId);
  const hasScope = scopes.some(({ value }) => value === draft.scope);
  const isIncomplete = !hasProvider || !hasScope || draft.providerModelId.trim() === '' || draft.name.trim() === '';
  return (
    <div className="flex flex-col items-start gap-3">
      <Select
        aria-label="Провайдер"
        autoFocus
        className="w-full"
        value={hasProvider ? draft.providerId : ''}
        disabled={busy}
        onChange={({ target }) => onChange({ providerId: target.value })}
      >
        <option value="">— провайдер —</option>
        {providers.map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </Select>
      {FIELDS.map(([field, label]) => (
        <Input
          key={field}
          aria-label={label}
          placeholder={label}
          readOnly={busy}
          value={draft[field]}
          onChange={({ target }) => onChange({ [field]: target.value })}
        />
      ))}
      <Select
        aria-label="Кому выдать модель"
        className="w-full"
        value={hasScope ? draft.scope : ''}
        disabled={busy}
        onChange={({ target }) => onChange({ scope: target.value })}
      >
        {!hasScope && <option value="">— кому —</option>}
        {scopes.map(({ value, label }) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </Select>
      <Button look="primary" size="small" off={busy || isIncomplete} onClick={onCreate}>
        Добавить
      </Button>
    </div>
  );
}
