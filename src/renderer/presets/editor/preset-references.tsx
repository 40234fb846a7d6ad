/*
 * Draws the two parts of the preset form that point at catalogue entries: skills as an ordered
 * list, connectors as checkboxes. The draft says what is chosen, while the catalogue gives labels
 * and tells which names it lacks. Each change hands a whole new array to `edit`, and the next
 * draft comes back through `form`. A catalogue whose `value` is null counts as not read yet, so
 * nothing is called missing and a waiting or failure line stands in for the choice.
 */
import { useContext, useRef } from 'react';
import { PRESET_LIMITS } from '../../../contract/presets.ts';
import { Select } from '../../kit/select.tsx';
import { AdminAction, AdminSection } from '../../kit/settings/admin-list.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import type { useAdminList } from '../../organisation/use-admin-list.ts';
import type { CatalogOption } from './catalog-options.ts';
import { FieldNote, FormReadOnly, RemoveButton, SectionNote } from './editor-fields.tsx';
import { NO_SUCH_CONNECTOR, NO_SUCH_SKILL } from './preset-checks.ts';
import { moveItem } from './preset-document.ts';
import { ReorderList } from './reorder-list.tsx';
import type { PresetForm } from './use-preset-form.ts';

/**
 * `value` stays null until a read has succeeded; `failure` then tells a failed read from one still
 * going on.
 */
export type Catalog = ReturnType<typeof useAdminList<readonly CatalogOption[]>>;

interface ReferencesProps {
  readonly form: PresetForm;
  readonly catalog: Catalog;
}

/**
 * Moves go by place, but removal goes by name, so removing a skill that stands twice takes both
 * rows. An error that the form has for a row's place comes before the note that the catalogue
 * lacks the skill.
 */
export function PresetSkills({ form: { draft, edit, errorOf }, catalog }: ReferencesProps) {
  const { skills } = draft;
  const readOnly = useContext(FormReadOnly);
  const labelOf = (name: string) => catalog.value?.find(({ value }) => value === name)?.label ?? name;
  // False while the catalogue is unread, or else every chosen skill would be marked as missing
  // during loading.
  const isMissing = (name: string) => catalog.value !== null && !catalog.value.some(({ value }) => value === name);
  return (
    <AdminSection title="Навыки">
      <SectionNote>В чате пресета эти навыки стоят первыми в меню «/», в этом порядке.</SectionNote>
      <ReorderList
        items={skills}
        label="Навыки пресета"
        itemLabel={labelOf}
        // One that an import holds twice has two rows.
        itemKey={(name, index) => (skills.indexOf(name) === index ? name : `${name} ${index}`)}
        disabled={readOnly}
        onMove={(from, to) => edit({ skills: moveItem(skills, from, to) })}
        renderItem={(name, index) => (
          <>
            <div className="flex min-h-10 items-center gap-2">
              <span title={labelOf(name)} className="truncate">
                {labelOf(name)}
              </span>
              <span className="min-w-0 flex-1 truncate text-small text-muted-foreground">/{name}</span>
              <RemoveButton
                label={`Убрать навык ${labelOf(name)}`}
                onClick={() => edit({ skills: skills.filter((skill) => skill !== name) })}
              />
            </div>
            <FieldNote error={errorOf('skills', index) ?? (isMissing(name) ? NO_SUCH_SKILL : undefined)} />
          </>
        )}
      >
        <FieldNote error={errorOf('skills')} />
        <SkillChoice {...{ draft, edit, catalog }} />
      </ReorderList>
    </AdminSection>
  );
}

interface SkillChoiceProps extends Pick<PresetForm, 'draft' | 'edit'> {
  readonly catalog: Catalog;
}

/** Adds one of the catalogue, once that is there. */
function SkillChoice({ draft: { skills }, edit, catalog }: SkillChoiceProps) {
  const readOnly = useContext(FormReadOnly);
  const area = useRef<HTMLDivElement>(null);
  // The retry button vanishes once the catalogue has been read, and the select stands in its
  // place.
  useKeptFocus(area, 'select');
  // Leaves out what is chosen already, so this choice can't add a skill twice: with a, b and c in
  // the catalogue and b in the draft, a and c are offered. Once nothing is left the select is
  // disabled and its first option says why.
  const left = catalog.value?.filter(({ value }) => !skills.includes(value)) ?? [];
  return (
    <div ref={area} className="flex max-w-full">
      {catalog.value === null ? (
        <CatalogOnItsWay catalog={catalog} waiting="Каталог навыков загружается…" />
      ) : (
        <Select
          aria-label="Добавить навык"
          value=""
          disabled={readOnly || left.length === 0 || skills.length >= PRESET_LIMITS.skills}
          onChange={({ target }) => edit({ skills: [...skills, target.value] })}
        >
          <option value="">{left.length === 0 ? 'Все навыки каталога уже добавлены' : 'Добавить навык…'}</option>
          {left.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </Select>
      )}
    </div>
  );
}

/**
 * Rows follow the catalogue's order, and chosen connectors that it lacks come after them with a
 * remove button instead of a checkbox. Ticking appends to the draft, so the stored order is that
 * of choosing, not that of the rows.
 */
export function PresetConnectors({ form: { draft, edit, errorOf }, catalog }: ReferencesProps) {
  const { connectors } = draft;
  const readOnly = useContext(FormReadOnly);
  const options = catalog.value;
  const area = useRef<HTMLDivElement>(null);
  // Removing a connector that the catalogue lacks takes away the very button that was pressed, so
  // the focus needs another control here.
  useKeptFocus(area, 'input, button');
  // Errors are kept by place in the draft, not by row. With b and a chosen in that order, the row
  // of a asks for the error at 1, even if it is drawn first. An unticked connector has no place,
  // hence no error.
  const errorOfSlug = (slug: string) =>
    connectors.includes(slug) ? errorOf('connectors', connectors.indexOf(slug)) : undefined;
  const remove = (slug: string) => edit({ connectors: connectors.filter((other) => other !== slug) });
  // The set gives a slug that the draft holds twice a single row, which keeps the React keys
  // unique; `remove` then drops both copies at once. Until the catalogue is read, no slug counts
  // as missing.
  const missing = options ? new Set(connectors.filter((slug) => !options.some(({ value }) => value === slug))) : [];
  return (
    <AdminSection title="Коннекторы">
      <div ref={area} className="flex flex-col gap-2">
        <SectionNote>Модель в чате пресета в первую очередь берёт данные из них.</SectionNote>
        {options === null && <CatalogOnItsWay catalog={catalog} waiting="Каталог коннекторов загружается…" />}
        {options?.length === 0 && connectors.length === 0 && (
          <p className="text-small text-muted-foreground">В каталоге нет коннекторов</p>
        )}
        <ul aria-label="Коннекторы" className="flex flex-col gap-1 empty:hidden">
          {options?.map(({ value, label }) => (
            <li key={value}>
              <label className="flex min-h-8 w-fit items-center gap-2.5">
                <input
                  type="checkbox"
                  checked={connectors.includes(value)}
                  aria-disabled={readOnly || undefined}
                  onChange={({ target }) => {
                    // `aria-disabled` only announces the state and the browser still lets the box
                    // be clicked, so the refusal has to happen here. As `checked` comes from the
                    // draft, the tick stays as it was.
                    if (readOnly) return;
                    if (target.checked) edit({ connectors: [...connectors, value] });
                    else remove(value);
                  }}
                  className="size-4 shrink-0 accent-primary"
                />
                {label}
              </label>
              <FieldNote error={errorOfSlug(value)} />
            </li>
          ))}
          {Array.from(missing, (slug) => (
            <li key={slug}>
              <div className="flex min-h-8 items-center gap-2">
                <span className="truncate">{slug}</span>
                <RemoveButton label={`Убрать коннектор ${slug}`} onClick={() => remove(slug)} />
              </div>
              <FieldNote error={errorOfSlug(slug) ?? NO_SUCH_CONNECTOR} />
            </li>
          ))}
        </ul>
        <FieldNote error={errorOf('connectors')} />
      </div>
    </AdminSection>
  );
}

/** One that couldn't be read isn't told as empty. */
function CatalogOnItsWay({ catalog, waiting }: { readonly catalog: Catalog; readonly waiting: string }) {
  // Callers draw this only while `value` is null, so without a failure the read is still under
  // way.
  if (catalog.failure === null) return <p className="min-h-8 text-small text-muted-foreground">{waiting}</p>;
  return (
    <p className="flex min-h-8 items-center gap-2 text-small text-muted-foreground">
      Каталог не загрузился: {catalog.failure}
      <AdminAction label="Повторить" onClick={catalog.reread} />
    </p>
  );
}
