/*
 * Keeps what the person has open, typed or started among their skills in one observable record,
 * and turns each press into a change of that record, a call to the server, or both. A switch
 * writes to the shelf first and is taken back on a refusal, while copying and deleting hold `busy`
 * until the answer comes and then have the list read again if something may have changed. Failed
 * switches and deletions go into `notice`, with a toast as well when the screen isn't shown;
 * copying reports by toasts alone.
 */
import { asJsonObject } from '../../../contract/json-object.ts';
import type { SkillRow } from '../../../shared/skill-row.ts';
import { toggled } from '../../../shared/toggled.ts';
import { toast } from '../../kit/toast-store.ts';
import { callAdmin, mayBeDone } from '../../organisation/call-admin.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { createObservable, type Observable } from '../../state/observable.ts';
import type { Preselected } from '../adding/writable-scope.ts';
import { requestSkillApply } from '../skill-apply.ts';
import { copyToSelf } from './copy-to-self.ts';
import type { JumpPlan } from './jump-plans.ts';
import type { SkillFilter } from './screen-view.ts';
import type { SkillShelf } from './skill-shelf.ts';

const HIGHLIGHT_MS = 2200;

interface Shown {
  readonly query: string;
  readonly filter: SkillFilter;
  /** The folders that the person has opened. */
  readonly expanded: ReadonlySet<string>;
  /** The skill whose page is open. */
  readonly opened: string | null;
  /** What the screen for adding skills was opened with. */
  readonly adding: { readonly preselected: Preselected | null } | null;
  /** A copy is being made, or a skill deleted. */
  readonly busy: boolean;
  /** What has failed last. */
  readonly notice: string | null;
  /** The person is asked whether to delete it. */
  readonly deleting: SkillRow | null;
}

interface Highlights {
  readonly justAdded: string | null;
  /** Skills of one name, one of which the person has jumped to. */
  readonly lit: readonly string[];
  /** A record of its own each time that the focus goes there. */
  readonly spotlight: { readonly id: string } | null;
}

const NO_HIGHLIGHTS: Highlights = { justAdded: null, lit: [], spotlight: null };

export interface SkillsScreen extends Observable<Shown & Highlights> {
  search(change: Partial<Pick<Shown, 'query' | 'filter'>>): void;
  toggleFolder(id: string): void;
  open(id: string): void;
  /** Back to the list, and there to the skill whose page was open. */
  leavePage(): void;
  add(preselected?: Preselected): void;
  leaveAdding(): void;
  /** Others have changed which skills there are. */
  changed(): void;
  toggle(row: SkillRow): void;
  copy(row: SkillRow): Promise<void>;
  askToDelete(row: SkillRow): void;
  answerDeletion(agreed: boolean): void;
  jump(plan: JumpPlan): void;
  /** Tells that it can be seen, until what it gives back is called. */
  show(): () => void;
}

/** What a person does with their skills. What is under way when they leave goes on, and tells of failures by a toast. */
export function createSkillsScreen(shelf: SkillShelf): SkillsScreen {
  const screen = createObservable<Shown & Highlights>({
    ...{ query: '', filter: 'all', expanded: new Set(), opened: null, adding: null },
    ...{ busy: false, notice: null, deleting: null },
    ...NO_HIGHLIGHTS,
  });
  let shown = false;
  let fading: ReturnType<typeof setTimeout> | undefined;

  // Fields that aren't given stay lit, and all of them go out together 2200 ms after the latest
  // call. The earlier timer has to be stopped first, or it would cut the new highlight short.
  const highlight = (change: Partial<Highlights>) => {
    clearTimeout(fading);
    fading = setTimeout(() => screen.set(NO_HIGHLIGHTS), HIGHLIGHT_MS);
    screen.set(change);
  };
  // `shown` is read when the answer is there, not when the call began, so a person who left in
  // between still hears of the failure.
  const tell = (notice: string | null) => {
    screen.set({ notice });
    if (notice !== null && !shown) toast({ variant: 'destructive', title: notice });
  };
  // Gives back the promise of the reread because `copy` waits for it; the other callers drop it.
  const changed = () => {
    requestSkillApply();
    return shelf.reread();
  };
  // An id whose row has left the list doesn't count as an open page, just as the tab no longer
  // draws a page for it.
  const isOpen = (id: string | null) => id !== null && shelf.rows().some((row) => row.id === id);

  async function remove(id: string): Promise<void> {
    screen.set({ busy: true });
    const result = await callAdmin('skillDelete', { params: { id } });
    screen.set({ busy: false });
    tell(result.ok ? null : result.message);
    // Another page may have been opened during the wait, and that one stays.
    if (result.ok && screen.state.opened === id) screen.set({ opened: null });
    // A failure can also mean that only the answer was lost, so the list may have to be read again
    // then too.
    if (mayBeDone(result)) void changed();
  }

  async function undoCopy(id: string): Promise<void> {
    const result = await callAdmin('skillDelete', { params: { id } });
    if (!result.ok) toast({ variant: 'destructive', title: 'Копию не удалось убрать', description: result.message });
    if (mayBeDone(result)) void changed();
  }

  // The methods use no `this`, so the tab can hand them over bare, as in
  // `onBack={screen.leavePage}`, and the same object still serves as the observable for
  // `useSelected`.
  return Object.assign(screen, {
    search: (change: Partial<Pick<Shown, 'query' | 'filter'>>) => screen.set(change),
    toggleFolder: (id: string) => screen.set({ expanded: toggled(screen.state.expanded, id) }),
    open: (opened: string) => screen.set({ opened, notice: null }),
    leavePage() {
      const { opened } = screen.state;
      screen.set({ opened: null, notice: null });
      if (opened !== null) highlight({ spotlight: { id: opened } });
    },
    add: (preselected: Preselected | null = null) => screen.set({ adding: { preselected }, notice: null }),
    leaveAdding: () => screen.set({ adding: null, notice: null }),
    changed: () => void changed(),
    toggle({ id, enabled }: SkillRow) {
      shelf.show(id, !enabled);
      // A call that throws becomes a refusal here, so both kinds of failure take the same way
      // back: a row that was on is shown as off at once, and as on again after the refusal.
      void bridge()
        .chat.setSkillEnabled({ id, enabled: !enabled })
        .catch(refusalOf)
        .then((answer) => {
          if (answer.ok) return;
          shelf.show(id, enabled);
          tell(answer.reason);
          // It may have been pressed again before the answer came.
          void shelf.reread();
        });
      requestSkillApply();
    },
    async copy(row: SkillRow) {
      if (screen.state.busy) return;
      // Taken before the wait, since the page may be left meanwhile.
      const fromPage = isOpen(screen.state.opened);
      screen.set({ busy: true });
      const { result, name } = await copyToSelf(row, shelf).finally(() => screen.set({ busy: false }));
      if (!result.ok) toast({ variant: 'destructive', title: 'Копия не создана', description: result.message });
      // Waited for so that the list has been read again before the highlight of the new row starts
      // to run out.
      if (mayBeDone(result)) await changed();
      if (!result.ok) return;
      const { id } = asJsonObject(result.value);
      if (typeof id === 'string' && !fromPage) highlight({ justAdded: id });
      // Here the skill was there before and was only updated, so no undo is offered: `undoCopy`
      // would delete it whole.
      if (result.status === 200) {
        toast({
          variant: 'destructive',
          title: `Навык «${name}» уже был у вас — он обновлён`,
          description: 'Новой записи не появилось, и отменить это одним движением нельзя.',
        });
        return;
      }
      toast({
        title: `Копия создана — ${name}`,
        description:
          name === row.name
            ? 'Теперь у вас работает она, обновления общего навыка приходить перестанут.'
            : 'Она лежит рядом с исходной и ничего не перекрывает.',
        ...(typeof id === 'string' && { action: { label: 'Отменить', onClick: () => void undoCopy(id) } }),
      });
    },
    askToDelete: (deleting: SkillRow) => screen.set({ deleting }),
    answerDeletion(agreed: boolean) {
      // Read before the question is cleared. A row without `ownId` ends with no call at all.
      const id = screen.state.deleting?.ownId;
      screen.set({ deleting: null });
      if (agreed && id) void remove(id);
    },
    jump({ targetId, highlight: lit, openFolder, clearFilter, clearQuery }: JumpPlan) {
      // Kept for the button of the toast. With the filter 'mine', the search ' mail ' and both to
      // be cleared, the title ends in: фильтр «Мои» и поиск «mail».
      const { query, filter, expanded } = screen.state;
      const cleared = [
        ...(clearFilter ? [`фильтр «${filter === 'mine' ? 'Мои' : 'Включённые'}»`] : []),
        ...(clearQuery ? [`поиск «${query.trim()}»`] : []),
      ];
      screen.set({
        ...{ opened: null, notice: null },
        ...(openFolder !== null && { expanded: new Set([...expanded, openFolder]) }),
        ...(clearFilter && { filter: 'all' }),
        ...(clearQuery && { query: '' }),
      });
      if (cleared.length > 0) {
        toast({
          title: `Целевой записи не было видно: ${cleared.join(' и ')}`,
          description: clearedWords(clearFilter, clearQuery),
          action: {
            label: 'Вернуть как было',
            // The folder that the jump opened stays open.
            onClick: () => screen.set({ query, filter, lit: [], spotlight: null }),
          },
        });
      }
      // Comes last, when the filter, the search and the folder have been changed so that the row
      // can be seen where the focus is sent.
      highlight({ lit, spotlight: { id: targetId } });
    },
    show() {
      shown = true;
      return () => {
        shown = false;
        clearTimeout(fading);
      };
    },
  });
}

/**
 * Expects at least one of the two to be true, which `jump` makes sure of by its check of
 * `cleared`.
 */
function clearedWords(filter: boolean, query: boolean): string {
  if (filter && query) return 'Фильтр и поиск сняты.';
  return filter ? 'Показаны все навыки.' : 'Поиск очищен.';
}
