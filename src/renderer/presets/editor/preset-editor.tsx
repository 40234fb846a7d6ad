import ArrowLeft from 'lucide-react/icons/arrow-left';
import { useEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { normalizePresetSite, PRESET_LIMITS, type PresetDocument } from '../../../contract/presets.ts';
import { shownName } from '../../../shared/hidden-characters.ts';
import { AddButton } from '../../kit/add-button.tsx';
import { Button } from '../../kit/button.tsx';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { FilePicker } from '../../kit/file-picker.tsx';
import { takeFreeFocus } from '../../kit/focus-return.ts';
import { AdminSection } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { LEAVE_UNSAVED, useUnsaved } from '../../kit/settings/leave-guard.tsx';
import { Captioned } from '../../kit/settings/setting-fields.tsx';
import { toast } from '../../kit/toast-store.ts';
import { bridge } from '../../page-bridge.ts';
import { keepDraft } from '../../state/kept-drafts.ts';
import { FieldNote, FormReadOnly, RemoveButton, SectionNote, TextField } from './editor-fields.tsx';
import { IconPicker } from './icon-picker.tsx';
import type { PresetView } from './preset-answers.ts';
import { SITE_EXAMPLE } from './preset-checks.ts';
import { moveItem } from './preset-document.ts';
import { exportFileName, exportPresetJson, importPresetJson } from './preset-file.ts';
import { PresetGroups } from './preset-groups.tsx';
import { type Catalog, PresetConnectors, PresetSkills } from './preset-references.tsx';
import { ReorderList } from './reorder-list.tsx';
import { type PresetForm, usePresetForm } from './use-preset-form.ts';

/** What is kept for the person while they write, beside the texts themselves. */
export interface UnsavedPreset {
  readonly presetId: string | null;
  readonly initial: PresetDocument;
  readonly unsaved: PresetDocument | null;
}

interface PresetEditorProps extends UnsavedPreset {
  readonly selfId: string | null;
  readonly skills: Catalog;
  readonly connectors: Catalog;
  readonly onSaved: (view: PresetView) => void;
  readonly onDeleted: () => void;
  readonly onBack: () => void;
}

interface Question {
  readonly title: string;
  readonly body: string;
  readonly confirmLabel: string;
  readonly cancelLabel: string;
  readonly destructive?: boolean;
  readonly onConfirm: () => unknown;
}

const OVERTAKEN = {
  changed: {
    title: 'Пресет уже изменил кто-то другой',
    body: 'Пока вы правили, на сервере появилась другая версия. Если сохранить вашу, та пропадёт. Чтобы сравнить их, выгрузите свою кнопкой «Экспорт» и откройте пресет заново.',
    confirmLabel: 'Сохранить мою',
    cancelLabel: 'Отмена',
  },
  deleted: {
    title: 'Пресет уже удалил кто-то другой',
    body: 'Ваши правки остались в форме. Их можно сохранить новым пресетом: он будет выключен, пока вы его не включите.',
    confirmLabel: 'Создать новый',
    cancelLabel: 'Отмена',
    destructive: false,
  },
};

/** An administrator's form for one preset. */
export function PresetEditor(props: PresetEditorProps) {
  const { presetId, selfId, skills, connectors, onBack } = props;
  const [question, ask] = useState<Question | null>(null);
  const page = useRef<HTMLFormElement>(null);
  const title = useRef<HTMLInputElement>(null);
  const file = useRef<HTMLInputElement>(null);

  const letGo = () => {
    if (selfId !== null) keepDraft(selfId, 'preset', null);
  };
  const knownSkills = useMemo(() => skills.value && new Set(skills.value.map(({ value }) => value)), [skills.value]);
  const { form, baseline, busy, notice, isDirty, isValid, save, remove, tell, takeImported } = usePresetForm({
    ...props,
    knownSkills,
    letGo,
    onOvertaken: (what, saveAnyway) => ask({ ...OVERTAKEN[what], onConfirm: saveAnyway }),
  });
  const { draft, edit, errorOf } = form;

  useEffect(() => takeFreeFocus(title.current), []);
  useEffect(() => {
    const written: UnsavedPreset = { presetId, initial: baseline, unsaved: draft };
    if (selfId !== null) keepDraft(selfId, 'preset', isDirty ? written : null);
  }, [selfId, presetId, baseline, draft, isDirty]);

  useUnsaved(isDirty, letGo);
  const giveUp = () => {
    letGo();
    onBack();
  };
  const leave = () => {
    const body = 'Несохранённые правки пресета пропадут.';
    if (isDirty) ask({ ...LEAVE_UNSAVED, body, onConfirm: giveUp });
    else onBack();
  };
  const pressSave = () => {
    flushSync(() => void save());
    if (!isValid) showFirstMistake(page.current);
  };
  const askToDelete = () =>
    ask({
      title: 'Удалить пресет?',
      body: 'Кнопка пресета пропадёт у всех. Чаты пользователей останутся и станут обычными.',
      confirmLabel: 'Удалить',
      cancelLabel: 'Отмена',
      onConfirm: remove,
    });
  const importFile = async ([chosen]: readonly File[]) => {
    const text = await chosen?.text().catch(() => null);
    const read = typeof text === 'string' ? importPresetJson(text) : null;
    if (!read) tell('Файл не открылся — проверьте, что он на месте');
    else if (!read.ok) tell(read.reason);
    else if (!isDirty) takeImported(read.value);
    else {
      ask({
        title: 'Заменить правки пресетом из файла?',
        body: 'Несохранённые правки пресета пропадут.',
        confirmLabel: 'Заменить',
        cancelLabel: 'Отмена',
        onConfirm: () => takeImported(read.value),
      });
    }
  };

  return (
    <FormReadOnly value={busy}>
      <form ref={page} onSubmit={(event) => event.preventDefault()} className="flex flex-col gap-7">
        <div className="sticky -top-5 z-10 -mx-6 -mt-5 flex flex-col gap-3 border-b border-border bg-card px-6 py-3">
          <div className="flex flex-wrap items-center gap-2">
            <Button size="small" off={busy} onClick={leave} className="mr-auto -ml-2.5">
              <ArrowLeft aria-hidden="true" size={16} />
              Все пресеты
            </Button>
            {busy && (
              <p role="status" className="animate-late text-small text-muted-foreground [animation-delay:1s]">
                Ждём ответа сервера…
              </p>
            )}
            <Button size="small" look="outline" off={busy} onClick={() => file.current?.click()}>
              Импорт
            </Button>
            <Button size="small" look="outline" onClick={() => exportPreset(draft)}>
              Экспорт
            </Button>
            <Button size="small" look="primary" off={busy || (!isDirty && presetId !== null)} onClick={pressSave}>
              Сохранить
            </Button>
            <FilePicker ref={file} aria-label="Файл пресета" accept="application/json,.json" onPick={importFile} />
          </div>
          {notice && (
            // Its room stays: the fields mustn't move while somebody writes.
            <div className={notice.past ? 'invisible' : ''}>
              <AdminNotice tone={notice.tone} message={notice.message} />
            </div>
          )}
        </div>

        <AdminSection title="Основное">
          <TextField
            ref={title}
            label="Название"
            hint="Так кнопка пресета подписана в левой панели"
            value={draft.title}
            error={errorOf('title')}
            onChange={(text) => edit({ title: text })}
          />
          <div className="mt-2">
            <Captioned label="Иконка">
              <IconPicker
                label="Иконка пресета"
                value={draft.icon}
                error={errorOf('icon')}
                onChange={(icon) => edit({ icon })}
              />
            </Captioned>
          </div>
        </AdminSection>

        <AdminSection title="Первый экран">
          <TextField
            label="Заголовок"
            value={draft.hero.title}
            error={errorOf('hero', 'title')}
            onChange={(text) => edit({ hero: { ...draft.hero, title: text } })}
          />
          <div className="mt-2">
            <TextField
              label="Подзаголовок"
              multiline
              value={draft.hero.subtitle}
              error={errorOf('hero', 'subtitle')}
              onChange={(text) => edit({ hero: { ...draft.hero, subtitle: text } })}
            />
          </div>
        </AdminSection>

        <PresetSites form={form} readOnly={busy} />
        <PresetSkills form={form} catalog={skills} />
        <PresetConnectors form={form} catalog={connectors} />
        <PresetGroups form={form} />

        {presetId !== null && (
          <Button look="outline" off={busy} onClick={askToDelete} className="self-start text-destructive">
            Удалить пресет
          </Button>
        )}
      </form>
      {question && (
        <ConfirmDialog
          destructive
          {...question}
          busy={busy}
          onConfirm={async () => {
            await question.onConfirm();
            ask(null);
          }}
          onCancel={() => ask(null)}
        />
      )}
    </FormReadOnly>
  );
}

function PresetSites({ form, readOnly }: { readonly form: PresetForm; readonly readOnly: boolean }) {
  const { sites } = form.draft;
  const write = (index: number, site: string) => {
    if (site !== sites[index]) form.edit({ sites: sites.with(index, site) });
  };
  return (
    <AdminSection title={`Сайты · ${sites.length} из ${PRESET_LIMITS.sites}`}>
      <SectionNote>
        Откроются вкладками встроенного браузера в новом чате пресета, в этом порядке. Правка сайтов действует только на
        новые чаты.
      </SectionNote>
      <ReorderList
        items={sites}
        label="Сайты"
        itemLabel={(site, index) => site || `Сайт ${index + 1}`}
        disabled={readOnly}
        onMove={(from, to) => form.edit({ sites: moveItem(sites, from, to) })}
        renderItem={(site, index) => (
          <div className="flex items-start gap-2">
            <div className="min-w-0 flex-1">
              <TextField
                label={`Сайт ${index + 1}`}
                hideLabel
                placeholder={SITE_EXAMPLE}
                value={site}
                error={form.errorOf('sites', index)}
                onChange={(text) => write(index, text)}
                onBlur={() => !readOnly && write(index, normalizePresetSite(site))}
              />
            </div>
            <RemoveButton
              label={`Убрать сайт ${index + 1}`}
              onClick={() => form.edit({ sites: sites.toSpliced(index, 1) })}
            />
          </div>
        )}
      >
        <FieldNote error={form.errorOf('sites')} />
        <AddButton
          label="Сайт"
          off={readOnly || sites.length >= PRESET_LIMITS.sites}
          onClick={() => form.edit({ sites: [...sites, ''] })}
        />
      </ReorderList>
    </AdminSection>
  );
}

function showFirstMistake(page: HTMLElement | null): void {
  const mistake = page?.querySelector<HTMLElement>('[aria-invalid="true"], [data-slot="field-error"]');
  mistake?.focus({ preventScroll: true });
  mistake?.scrollIntoView({ block: 'center' });
}

async function exportPreset(draft: PresetDocument): Promise<void> {
  const saved = await bridge()
    .admin.savePreset({ name: exportFileName(draft), text: exportPresetJson(draft) })
    .catch(() => ({ state: 'failed', reason: undefined }) as const);
  if (saved.state === 'saved') toast({ title: 'Пресет выгружен', description: shownName(saved.path) });
  if (saved.state === 'failed') {
    toast({
      variant: 'destructive',
      title: 'Не удалось выгрузить пресет',
      description: saved.reason ?? 'Попробуйте ещё раз или выберите другую папку.',
    });
  }
}
