import { useContext } from 'react';
import { PRESET_LIMITS } from '../../../contract/presets.ts';
import { AddButton } from '../../kit/add-button.tsx';
import { AdminSection } from '../../kit/settings/admin-list.tsx';
import { Captioned } from '../../kit/settings/setting-fields.tsx';
import { FieldNote, FormReadOnly, RemoveButton, TextField } from './editor-fields.tsx';
import { IconPicker } from './icon-picker.tsx';
import { blankGroup, blankPrompt, moveItem, type PresetGroup, type PresetPrompt } from './preset-document.ts';
import { ReorderList } from './reorder-list.tsx';
import type { PresetForm } from './use-preset-form.ts';

/** As far down as the field is by its label. */
const BESIDE_FIELD = 'mt-7.5';

export function PresetGroups({ form }: { readonly form: PresetForm }) {
  const { groups } = form.draft;
  const readOnly = useContext(FormReadOnly);
  return (
    <AdminSection title={`Группы промптов · ${groups.length} из ${PRESET_LIMITS.groups}`}>
      <ReorderList
        items={groups}
        label="Группы"
        tall
        itemLabel={({ title }, index) => title || `Группа ${index + 1}`}
        disabled={readOnly}
        onMove={(from, to) => form.edit({ groups: moveItem(groups, from, to) })}
        renderItem={(group, index) => (
          <GroupFields
            form={form}
            group={group}
            place={index}
            onChange={(change) => form.edit({ groups: groups.with(index, { ...group, ...change }) })}
            onRemove={() => form.edit({ groups: groups.toSpliced(index, 1) })}
          />
        )}
      >
        <FieldNote error={form.errorOf('groups')} />
        <AddButton
          label="Группа"
          off={readOnly || groups.length >= PRESET_LIMITS.groups}
          onClick={() => form.edit({ groups: [...groups, blankGroup()] })}
        />
      </ReorderList>
    </AdminSection>
  );
}

interface GroupFieldsProps {
  readonly form: PresetForm;
  readonly group: PresetGroup;
  /** Counted from 0. */
  readonly place: number;
  readonly onChange: (change: Partial<PresetGroup>) => void;
  readonly onRemove: () => void;
}

function GroupFields({ form: { errorOf, warningOf }, group, place, onChange, onRemove }: GroupFieldsProps) {
  const { icon, title, jtbd, prompts } = group;
  const number = place + 1;
  const readOnly = useContext(FormReadOnly);
  return (
    <div className="flex flex-col gap-3 pb-1.5">
      <div className="flex items-start gap-2">
        <Captioned label="Иконка">
          <IconPicker
            label={`Иконка группы ${number}`}
            value={icon}
            error={errorOf('groups', place, 'icon')}
            onChange={(name) => onChange({ icon: name })}
          />
        </Captioned>
        <div className="min-w-0 flex-1">
          <TextField
            label="Заголовок группы"
            name={`Заголовок группы ${number}`}
            value={title}
            error={errorOf('groups', place, 'title')}
            onChange={(text) => onChange({ title: text })}
          />
        </div>
        <RemoveButton label={`Убрать группу ${number}`} onClick={onRemove} className={BESIDE_FIELD} />
      </div>
      <TextField
        label="Для авторов: какую задачу человека закрывает группа"
        multiline
        hint="Пользователь это не видит"
        value={jtbd}
        error={errorOf('groups', place, 'jtbd')}
        onChange={(text) => onChange({ jtbd: text })}
      />
      <ReorderList
        items={prompts}
        label={`Промпты группы ${number}`}
        tall
        itemLabel={(prompt, index) => prompt.title || `Промпт ${index + 1}`}
        disabled={readOnly}
        onMove={(from, to) => onChange({ prompts: moveItem(prompts, from, to) })}
        renderItem={(prompt, index) => {
          const name = `${number}.${index + 1}`;
          const change = (fields: Partial<PresetPrompt>) =>
            onChange({ prompts: prompts.with(index, { ...prompt, ...fields }) });
          const path = ['groups', place, 'prompts', index] as const;
          return (
            <div className="flex flex-col gap-2 pb-1">
              <div className="flex items-start gap-2">
                <div className="min-w-0 flex-1">
                  <TextField
                    label="Заголовок промпта"
                    name={`Заголовок промпта ${name}`}
                    value={prompt.title}
                    error={errorOf(...path, 'title')}
                    onChange={(text) => change({ title: text })}
                  />
                </div>
                <RemoveButton
                  label={`Убрать промпт ${name}`}
                  className={BESIDE_FIELD}
                  onClick={() => onChange({ prompts: prompts.toSpliced(index, 1) })}
                />
              </div>
              <TextField
                label="Текст, который ляжет в поле ввода"
                name={`Сообщение промпта ${name}`}
                multiline
                hint="Заглушка [артикул] будет выделена."
                value={prompt.message}
                error={errorOf(...path, 'message')}
                warning={warningOf(...path, 'message')}
                onChange={(text) => change({ message: text })}
              />
            </div>
          );
        }}
      >
        <FieldNote error={errorOf('groups', place, 'prompts')} />
        <AddButton
          label="Промпт"
          off={readOnly || prompts.length >= PRESET_LIMITS.promptsPerGroup}
          onClick={() => onChange({ prompts: [...prompts, blankPrompt()] })}
        />
      </ReorderList>
    </div>
  );
}
