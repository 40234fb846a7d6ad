/*
 * Draws the page of one skill: a header with its state and actions, and two tabs, one describing
 * its record and one holding its files. The record comes in from the caller, and each action goes
 * back through a callback. The files are fetched here by the record's id, independently of which
 * tab is open, so the second tab can show their number. Failed reads are repeated until one
 * succeeds or the page goes away.
 */
import ArrowLeft from 'lucide-react/icons/arrow-left';
import ArrowRight from 'lucide-react/icons/arrow-right';
import Ban from 'lucide-react/icons/ban';
import ScrollText from 'lucide-react/icons/scroll-text';
import { type ReactNode, useEffect, useState } from 'react';
import type { SkillRow } from '../../../shared/skill-row.ts';
import { Button } from '../../kit/button.tsx';
import { takeFreeFocus } from '../../kit/focus-return.ts';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { Tab, TabList, TabPanel, Tabs } from '../../kit/tabs.tsx';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { useRelativeTime } from '../../wording/use-relative-time.ts';
import { isOwn, MARK_LABEL, rowActions, rowState, STATE_HINT } from '../row-state.ts';
import { bundleFiles } from './skill-files.ts';
import { type SkillContents, SkillFiles } from './skill-files-frame.tsx';

/**
 * The callbacks take no id, so the caller has to bind them to the same record that it passes as
 * `row`.
 */
interface SkillPageProps {
  readonly row: SkillRow;
  /** A copy is being made, or a skill deleted. */
  readonly busy: boolean;
  readonly onBack: () => void;
  readonly onToggle: () => void;
  readonly onCopy: () => void;
  readonly onDelete: () => void;
  /** Undefined where no skill of the same name can be reached. */
  readonly onJump: (() => void) | undefined;
}

/** One skill: where it comes from, whether it works, and each of its files. */
export function SkillPage({ row, onBack, onJump, ...actions }: SkillPageProps) {
  const contents = useContents(row);
  // 0 until the first successful read. After that it is at least 1, since bundleFiles puts
  // SKILL.md first even when there are no references.
  const count = contents.files?.length ?? 0;
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-4">
      <Button
        ref={takeFreeFocus}
        size="small"
        aria-label="Навыки. Назад к списку навыков"
        onClick={onBack}
        className="-ml-2.5 self-start text-muted-foreground"
      >
        <ArrowLeft aria-hidden="true" size={16} />
        Навыки
      </Button>
      <SkillHeader row={row} {...actions} />
      <Tabs defaultValue="overview" className="flex min-h-0 flex-1 flex-col gap-4">
        <TabList aria-label="О навыке">
          <Tab value="overview">Обзор</Tab>
          <Tab value="contents">{count > 0 ? `Содержимое · ${count}` : 'Содержимое'}</Tab>
        </TabList>
        <TabPanel value="overview">
          <Overview row={row} onJump={onJump} />
        </TabPanel>
        {/* Whoever looks something up in the overview reads on where they were. */}
        <TabPanel value="contents" forceMount className="flex min-h-0 flex-1 flex-col data-[state=inactive]:hidden">
          <SkillFiles contents={contents} />
        </TabPanel>
      </Tabs>
    </div>
  );
}

/**
 * Counted from the end of a failed read, not from its start; the number of attempts has no limit.
 */
const ASK_AGAIN_MS = 10_000;

/** Read anew when the skill has changed, and for as long as they don't come. */
function useContents({ id, updatedAt }: SkillRow): SkillContents {
  // Null `files` means that nothing has been read yet. Both fields can be set at once: files from
  // an earlier read beside the failure of the latest one.
  const [contents, setContents] = useState<SkillContents>({ files: null, failure: null });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another time means other files
  useEffect(() => {
    // Belongs to one run of the effect, so a reply to an earlier id or date finds its own flag
    // false and can't overwrite newer contents.
    let isCurrent = true;
    let again: ReturnType<typeof setTimeout> | undefined;
    const read = async () => {
      // A rejected call is turned into a refusal, so the check of `ok` below handles both ways of
      // failing and the retry isn't skipped.
      const bundle = await bridge().chat.skillBundleById(id).catch(refusalOf);
      // Has to stand before the timer is set as well as before the state: once the cleanup has
      // run, nobody would clear a timer started here.
      if (!isCurrent) return;
      // Returning here ends the retries; the next read comes only with another id or date.
      if (bundle.ok) return setContents({ files: bundleFiles(bundle.value), failure: null });
      // Keeps the files that are already shown, so a failed reread doesn't empty the tab. An empty
      // reason is replaced too, which `??` would not do.
      setContents(({ files }) => ({ files, failure: bundle.reason || 'Содержимое не приехало' }));
      // Set only after the reply is in, so the reads of one run of the effect never overlap,
      // however slow they are.
      again = setTimeout(read, ASK_AGAIN_MS);
    };
    void read();
    // Both steps are needed: the flag silences a read that is under way, and clearTimeout stops
    // one that is still waiting. With no timer set, clearTimeout(undefined) does nothing.
    return () => {
      isCurrent = false;
      clearTimeout(again);
    };
  }, [id, updatedAt]);
  return contents;
}

/**
 * `busy` is passed to the copy and delete buttons only; the toggle doesn't depend on it.
 */
function SkillHeader({ row, busy, onToggle, onCopy, onDelete }: Omit<SkillPageProps, 'onBack' | 'onJump'>) {
  const state = rowState(row);
  // A record beaten by another of its name gets neither toggle nor copy, but can still be deleted
  // if it has an `ownId`.
  const { canToggle, canCopy, canDelete } = rowActions(row);
  const updated = useUpdated(row);
  const Sign = state === 'blocked' ? Ban : ScrollText;
  // Without a folder, or with an empty folder name, this is falsy and the filter below drops it
  // together with its separator.
  const folder = row.folder?.name && `папка «${row.folder.name}»`;
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-3">
      <div className="flex min-w-60 flex-1 items-center gap-3">
        <span
          role="img"
          aria-label={STATE_HINT[state]}
          title={STATE_HINT[state]}
          className={mergeClasses(
            'grid size-10 shrink-0 place-items-center rounded-control bg-muted text-muted-foreground',
            state === 'on' && 'bg-primary/10 text-primary',
          )}
        >
          <Sign aria-hidden="true" size={20} />
        </span>
        <div className="min-w-0">
          <h3 className="truncate font-semibold" title={row.name}>
            {row.name}
          </h3>
          <p className="text-small text-muted-foreground">
            {[originWords(row), folder, updated && `обновлён ${updated}`].filter(Boolean).join(' · ')}
          </p>
        </div>
      </div>
      <div className="flex flex-wrap gap-2">
        {canToggle && (
          <Button size="small" look="outline" onClick={onToggle}>
            {row.enabled ? 'Выключить' : 'Включить'}
          </Button>
        )}
        {canCopy && (
          <Button size="small" look="outline" off={busy} onClick={onCopy}>
            Создать копию
          </Button>
        )}
        {canDelete && (
          <Button size="small" look="outline" off={busy} onClick={onDelete} className="text-destructive">
            Удалить
          </Button>
        )}
      </div>
    </div>
  );
}

/** Null when nobody knows. */
function useUpdated({ updatedAt }: SkillRow): string | null {
  // A missing date becomes '', which parses to NaN just as an unreadable one does, so one check
  // covers both.
  const at = Date.parse(updatedAt ?? '');
  // Called even for NaN, because a hook must run on every render in the same order; its words are
  // thrown away below in that case.
  const told = useRelativeTime(at);
  return Number.isNaN(at) ? null : told;
}

/**
 * The order matters: a record with an `ownId` counts as the person's own even if its scope is
 * "box" or a group.
 */
function originWords(row: SkillRow): string {
  const { scope } = row;
  if (isOwn(row)) return 'ваш навык';
  if (scope?.key === 'box') return 'общий для компании';
  // With a null scope the whole chain yields undefined, so such a record falls through to the last
  // line. An empty group name is treated like a missing one.
  if (scope?.key.startsWith('group:')) return scope.name ? `отдел «${scope.name}»` : 'отдел';
  return 'область неизвестна';
}

/**
 * The note about a namesake depends on `mark` alone; without `onJump` it is still shown, just
 * without its button. useUpdated is called inside the markup, which is fine only as long as that
 * row stays unconditional.
 */
function Overview({ row, onJump }: Pick<SkillPageProps, 'row' | 'onJump'>) {
  const { description, mark, folder, author } = row;
  return (
    <div className="flex flex-wrap items-start gap-x-8 gap-y-5">
      <div className="flex min-w-64 flex-2 flex-col gap-4">
        <div>
          <h4 className="pb-1 text-small font-medium text-muted-foreground">Описание</h4>
          <p className="whitespace-pre-line wrap-anywhere">
            {description || 'Описания нет — в шапке навыка оно не заполнено.'}
          </p>
        </div>
        {mark && (
          <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 rounded-card border border-border px-4 py-2.5 text-small">
            {mark === 'shadows'
              ? 'Работает эта запись и перекрывает одноимённую.'
              : 'Эта запись не работает: её перекрывает одноимённая.'}
            {onJump && (
              <Button size="small" onClick={onJump} className="-mr-2 text-primary">
                {MARK_LABEL[mark]}
                <ArrowRight aria-hidden="true" size={14} />
              </Button>
            )}
          </div>
        )}
      </div>
      <section
        aria-label="Откуда навык"
        className="flex min-w-56 flex-1 flex-col gap-3 rounded-card border border-border px-4 py-3.5 text-small"
      >
        <h4 className="font-medium">Откуда навык</h4>
        <dl className="flex flex-col gap-2">
          <Row label="Область">{originWords(row)}</Row>
          <Row label="Папка">{folder?.name || 'без папки'}</Row>
          <Row label="Автор">{author?.name || 'не назван'}</Row>
          <Row label="Обновлён">{useUpdated(row) ?? 'неизвестно'}</Row>
        </dl>
      </section>
    </div>
  );
}

/**
 * Has to be placed inside a <dl>, where HTML allows a <div> to group a term with its description.
 */
function Row({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <div className="flex gap-3">
      <dt className="w-18 shrink-0 text-muted-foreground">{label}</dt>
      <dd className="min-w-0 flex-1 wrap-anywhere">{children}</dd>
    </div>
  );
}
