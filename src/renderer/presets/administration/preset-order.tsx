/*
 * Shows the presets as a sortable list, or what stands in for it while there are none to show. It
 * holds no presets itself: they come from the parent, and pressing a name, moving a row, flipping
 * a switch or asking for a new preset goes straight back through a callback. One ref ties the list
 * to its parent's coming and going. It sits on the button that opened the editor last, so that the
 * focus can return there when the list is mounted again.
 */
import { useEffect, useRef } from 'react';
import { AddButton } from '../../kit/add-button.tsx';
import { Button } from '../../kit/button.tsx';
import { takeFreeFocus } from '../../kit/focus-return.ts';
import { AdminEmpty, AdminSection } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { Switch } from '../../kit/switch.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import { SectionNote } from '../editor/editor-fields.tsx';
import type { PresetView } from '../editor/preset-answers.ts';
import { ReorderList } from '../editor/reorder-list.tsx';
import { PresetIcon } from '../icons/preset-icon.tsx';

interface PresetOrderProps {
  /** Null until they are known. */
  readonly presets: readonly PresetView[] | null;
  /**
   * Shown above the list. While `presets` is null it also decides between the loading text and the
   * button that tries again.
   */
  readonly notice: string | null;
  /**
   * Stops moving and switching while a change is under way; names can still be opened and a new
   * preset begun.
   */
  readonly busy: boolean;
  /** The focus comes back to it. */
  readonly lastOpened: string | null;
  readonly onRetry: () => void;
  readonly onNew: () => void;
  readonly onOpen: (preset: PresetView) => void;
  /**
   * Both are places in `presets`, counted from zero.
   */
  readonly onMove: (from: number, to: number) => void;
  readonly onSwitch: (preset: PresetView, enabled: boolean) => void;
}

/** All presets as the sidebar has them, also those that nobody is offered. */
export function PresetOrder(props: PresetOrderProps) {
  const { presets, notice, busy, lastOpened, onRetry, onNew, onOpen, onMove, onSwitch } = props;
  // Shared by the add button and the rows. `isListed` sees to it that one of them holds it at a
  // time.
  const opened = useRef<HTMLButtonElement>(null);
  const tab = useRef<HTMLDivElement>(null);
  useKeptFocus(tab, 'button');
  // Runs once after mounting, when the ref is already filled. The parent takes this list away
  // while the editor is open, so each return mounts it anew. A list that arrives later doesn't
  // move the focus again.
  useEffect(() => takeFreeFocus(opened.current), []);
  // False for null and for a preset that is gone. With rows p0 and p2 and `lastOpened` p1, no row
  // would take the ref, so the add button gets it.
  const isListed = presets?.some(({ id }) => id === lastOpened) ?? false;
  return (
    <div ref={tab} className="flex flex-col gap-4">
      <AdminNotice message={notice} />
      <AdminSection
        title="Пресеты"
        action={
          <AddButton
            ref={isListed ? undefined : opened}
            label="Новый пресет"
            aria-label="+ Новый пресет"
            onClick={onNew}
          />
        }
      >
        <SectionNote className="mb-2">
          Порядок в списке — порядок кнопок в левой панели. Новый пресет создаётся выключенным: его никто не видит, пока
          вы его не включите.
        </SectionNote>
        {presets === null && (
          <AdminEmpty>
            {notice === null ? (
              'Загружаем пресеты…'
            ) : (
              <Button size="small" look="outline" onClick={onRetry}>
                Повторить
              </Button>
            )}
          </AdminEmpty>
        )}
        {presets?.length === 0 && <AdminEmpty>Пресетов пока нет</AdminEmpty>}
        {presets && presets.length > 0 && (
          <ReorderList
            items={presets}
            label="Пресеты"
            itemLabel={({ document }) => document.title}
            itemKey={({ id }) => id}
            disabled={busy}
            onMove={onMove}
            renderItem={(preset) => {
              // The callbacks get the whole preset: opening needs its document, switching its id.
              const { id, enabled, document } = preset;
              return (
                <div className="flex min-h-10 items-center gap-2.5">
                  <PresetIcon name={document.icon} className="size-4 text-muted-foreground" />
                  <button
                    ref={id === lastOpened ? opened : undefined}
                    type="button"
                    title={document.title}
                    onClick={() => onOpen(preset)}
                    className="min-w-0 flex-1 truncate rounded-control text-left font-medium hover:text-primary"
                  >
                    {document.title}
                  </button>
                  <span className="text-small text-muted-foreground">{enabled ? 'Включён' : 'Выключен'}</span>
                  <Switch
                    aria-label={`Включён: ${document.title}`}
                    checked={enabled}
                    disabled={busy}
                    onCheckedChange={(on) => onSwitch(preset, on)}
                  />
                </div>
              );
            }}
          />
        )}
      </AdminSection>
    </div>
  );
}
