import TriangleAlert from 'lucide-react/icons/triangle-alert';
import X from 'lucide-react/icons/x';
import { type ReactNode, useRef, useState } from 'react';
import { AddButton } from '../../kit/add-button.tsx';
import { Button } from '../../kit/button.tsx';
import { AdminProgress } from '../../kit/progress-line.tsx';
import { AdminBadge } from '../../kit/settings/admin-list.tsx';
import { Captioned, ChoiceField, Labeled } from '../../kit/settings/setting-fields.tsx';
import { Switch } from '../../kit/switch.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import {
  type AccessScheme,
  addedField,
  CHECKED_WORDS,
  multiField,
  requestPreview,
  SCHEME_KINDS,
  type SchemeField,
  type SchemeValues,
  schemeTemplate,
  UNCHECKED_WORDS,
} from '../../wording/access-schemes.ts';
import type { ConnectorChanges } from './connector-draft.ts';
import { CHOICE_LABELS } from './field-labels.ts';
import { useAccessTrial } from './use-access-trial.ts';

const MAX_FIELDS = 8;
const MAX_LABEL_CHARS = 80;
const MAX_NAME_CHARS = 64;
const MAX_HINT_CHARS = 200;

interface PersonalAccessEditorProps {
  readonly scheme: AccessScheme;
  readonly fields: readonly SchemeField[];
  /** Of the service, as it is typed. */
  readonly url: string;
  readonly urlReady: boolean;
  readonly warnings: readonly string[];
  readonly busy: boolean;
  readonly onChange: (change: Pick<ConnectorChanges, 'scheme' | 'schemeFields'>) => void;
  /** What there is to fill in where people sign in at the service. */
  readonly oauth: ReactNode;
}

/** How each person gets access, with a form like theirs to try it out. */
export function PersonalAccessEditor(props: PersonalAccessEditorProps) {
  const { scheme, fields, url, urlReady, warnings, busy, onChange, oauth } = props;
  const [values, setValues] = useState<SchemeValues>(new Map());
  const trial = useAccessTrial(scheme, fields, url);
  const pick = (picked: AccessScheme) => {
    setValues(new Map());
    onChange({ scheme: picked, schemeFields: schemeTemplate(picked) });
  };
  const changeFields = (schemeFields: readonly SchemeField[]) => {
    // The next field may get the id of one that is gone, but not its value.
    setValues(new Map([...values].filter(([id]) => schemeFields.some((field) => field.id === id))));
    onChange({ scheme, schemeFields });
  };
  const tone = trial.outcome?.tone;
  return (
    <div className="flex flex-col gap-5">
      <ChoiceField
        label={CHOICE_LABELS.scheme}
        options={Object.entries(SCHEME_KINDS).map(([value, label]) => ({ value, label }))}
        value={scheme}
        disabled={busy}
        onPick={(picked) => pick(picked as AccessScheme)}
      />
      {scheme === 'oauth' ? (
        oauth
      ) : (
        <>
          <SchemeRows {...{ scheme, fields, busy }} onChange={changeFields}>
            {tone === 'ok' || tone === 'warn' ? (
              <AdminBadge tone="ok">{CHECKED_WORDS}</AdminBadge>
            ) : (
              <AdminBadge tone="warn">{UNCHECKED_WORDS}</AdminBadge>
            )}
          </SchemeRows>
          <section aria-label="Что увидит человек" className="flex flex-col gap-3">
            <h4 className="font-medium">Что увидит человек</h4>
            <div className="flex flex-col gap-3 rounded-card border border-border bg-background p-4">
              {fields.map((field) => (
                <PreviewField
                  key={field.id}
                  field={field}
                  value={values.get(field.id) ?? ''}
                  disabled={trial.running}
                  onChange={(text) => setValues(new Map(values).set(field.id, text))}
                />
              ))}
            </div>
          </section>
          <section aria-label="Что уйдёт в запрос" className="flex flex-col gap-3">
            <h4 className="font-medium">Что уйдёт в запрос</h4>
            <pre className="rounded-control bg-muted px-3 py-2 font-mono text-small wrap-anywhere whitespace-pre-wrap">
              {requestPreview(scheme, fields, url, values)}
            </pre>
            {warnings.length > 0 && (
              <ul aria-label="Ошибки в полях" className="flex flex-col gap-1 text-small text-destructive">
                {warnings.map((warning) => (
                  <li key={warning} className="flex gap-2">
                    <TriangleAlert aria-hidden="true" size={14} className="mt-0.75 shrink-0" />
                    {warning}
                  </li>
                ))}
              </ul>
            )}
            <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
              <Button
                look="outline"
                size="small"
                off={warnings.length > 0 || !urlReady || trial.running || busy}
                onClick={() => trial.run(values)}
              >
                Проверить на моём ключе
              </Button>
              <p className="min-w-60 flex-1 text-caption text-muted-foreground">
                Значения из формы выше уйдут одним пробным запросом и нигде не сохранятся.
              </p>
            </div>
            <AdminProgress message={trial.running ? 'Проверяем…' : null} />
            {trial.outcome && (
              <p role="status" className={`text-small ${tone === 'bad' ? 'text-destructive' : ''}`}>
                {trial.outcome.words}
              </p>
            )}
          </section>
        </>
      )}
    </div>
  );
}

interface SchemeRowsProps {
  readonly scheme: AccessScheme;
  readonly fields: readonly SchemeField[];
  readonly busy: boolean;
  readonly onChange: (fields: readonly SchemeField[]) => void;
  readonly children: ReactNode;
}

/** What people type in, and where each value goes. */
function SchemeRows({ scheme, fields, busy, onChange, children }: SchemeRowsProps) {
  const section = useRef<HTMLElement>(null);
  useKeptFocus(section, 'fieldset:last-of-type input');
  const several = multiField(scheme);
  const more = scheme === 'query' ? 'Ещё параметр' : 'Ещё заголовок';
  return (
    <section ref={section} aria-label={CHOICE_LABELS.schemeFields} className="flex flex-col gap-3">
      <div className="flex items-center gap-2">
        <h4 className="font-medium">{CHOICE_LABELS.schemeFields}</h4>
        {children}
      </div>
      {fields.map((field, index) => (
        <SchemeRow
          key={field.id}
          field={field}
          number={index + 1}
          busy={busy}
          onChange={(change) => onChange(fields.with(index, { ...field, ...change }))}
          onRemove={several && fields.length > 1 ? () => onChange(fields.toSpliced(index, 1)) : null}
        />
      ))}
      {several && fields.length < MAX_FIELDS && (
        <div>
          <AddButton
            label={more}
            aria-label={`+ ${more}`}
            off={busy}
            onClick={() => onChange([...fields, addedField(scheme, fields)])}
          />
        </div>
      )}
    </section>
  );
}

/** The caption of a name, or what stands for it where none is needed. */
const PLACES = {
  header: { caption: 'Имя заголовка' },
  query: { caption: 'Имя параметра' },
  path: { caption: 'Метка в адресе' },
  bearer: { fixed: 'Authorization: Bearer' },
  // biome-ignore-start lint/style/useNamingConvention: kinds of the scheme
  basic_user: { fixed: 'Basic, логин' },
  basic_password: { fixed: 'Basic, пароль' },
  // biome-ignore-end lint/style/useNamingConvention: as above
} as const satisfies Record<SchemeField['target'], object>;

interface SchemeRowProps {
  readonly field: SchemeField;
  readonly number: number;
  readonly busy: boolean;
  readonly onChange: (change: Partial<SchemeField>) => void;
  /** Null for one that must stay. */
  readonly onRemove: (() => void) | null;
}

function SchemeRow({ field, number, busy, onChange, onRemove }: SchemeRowProps) {
  const { label, secret, hint, target, name } = field;
  const place = PLACES[target];
  return (
    <fieldset
      aria-label={`Поле ${number}`}
      className="grid min-w-0 grid-cols-2 gap-x-4 gap-y-3 rounded-card border border-border p-4"
    >
      <Labeled
        label="Подпись для человека"
        name={`Подпись · поле ${number}`}
        value={label}
        maxLength={MAX_LABEL_CHARS}
        readOnly={busy}
        onChange={(text) => onChange({ label: text })}
      />
      {'fixed' in place ? (
        <Captioned label="Куда идёт">
          <p className="flex h-10 items-center font-mono text-small">{place.fixed}</p>
        </Captioned>
      ) : (
        <Labeled
          label={place.caption}
          name={`${place.caption} · поле ${number}`}
          value={name}
          maxLength={MAX_NAME_CHARS}
          readOnly={busy}
          hint={target === 'path' ? `Поставьте в адресе {${name.trim() || 'key'}}: сюда подставится ключ` : ''}
          onChange={(text) => onChange({ name: text })}
        />
      )}
      <Labeled
        label="Подсказка, где взять"
        name={`Подсказка · поле ${number}`}
        value={hint}
        maxLength={MAX_HINT_CHARS}
        readOnly={busy}
        onChange={(text) => onChange({ hint: text })}
      />
      <div className="mt-6.5 flex h-10 items-center gap-2.5 text-small">
        <Switch
          aria-label={`Секрет · поле ${number}`}
          checked={secret}
          disabled={busy}
          onCheckedChange={(checked) => onChange({ secret: checked })}
        />
        {secret ? 'Секрет: скрыт при вводе' : 'Обычное: видно при вводе'}
        {onRemove && (
          <Button
            size="icon"
            off={busy}
            aria-label={`Убрать поле ${number}`}
            title="Убрать"
            onClick={onRemove}
            className="ml-auto text-muted-foreground hover:text-foreground"
          >
            <X aria-hidden="true" size={16} />
          </Button>
        )}
      </div>
    </fieldset>
  );
}

interface PreviewFieldProps {
  readonly field: SchemeField;
  readonly value: string;
  readonly disabled: boolean;
  readonly onChange: (text: string) => void;
}

/** As the person will find it when they connect. */
function PreviewField({ field: { label, secret, hint }, value, disabled, onChange }: PreviewFieldProps) {
  return (
    <Labeled
      label={label.trim() === '' ? 'Без подписи' : label}
      type={secret ? 'password' : 'text'}
      placeholder={secret ? 'Вставьте значение' : undefined}
      hint={hint.trim()}
      value={value}
      readOnly={disabled}
      onChange={onChange}
    />
  );
}
