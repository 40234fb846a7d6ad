/*
 * Draws one skill as a list line with its switch, name, mark, description, time and menu. The
 * state and the permitted actions are derived from the row, while every press goes to the shared
 * screen object, which also tells the row when to light up, scroll into view or take the focus.
 * Buttons inside the row act for themselves, and the rest of its surface opens the skill's page.
 * The row height is fixed and exported, because the list reserves room for rows that it hasn't
 * drawn.
 */
import ArrowRight from 'lucide-react/icons/arrow-right';
import Ban from 'lucide-react/icons/ban';
import Copy from 'lucide-react/icons/copy';
import Ellipsis from 'lucide-react/icons/ellipsis';
import Power from 'lucide-react/icons/power';
import Trash2 from 'lucide-react/icons/trash-2';
import { type KeyboardEvent, type MouseEvent, memo, useEffect, useRef } from 'react';
import type { SkillRow as Skill } from '../../../shared/skill-row.ts';
import { Button } from '../../kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../kit/dropdown-menu.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { Hint } from '../../kit/tooltip.tsx';
import { useSelected } from '../../state/observable.ts';
import { useRelativeTime } from '../../wording/use-relative-time.ts';
import { MARK_LABEL, rowActions, rowState, STATE_HINT } from '../row-state.ts';
import type { JumpPlan } from './jump-plans.ts';
import type { SkillsScreen } from './skills-screen.ts';

/**
 * The list multiplies this by the number of rows to size a run, drawn or not. A margin between
 * rows or a row of another height would make the rows and their reserved room disagree.
 */
export const ROW_HEIGHT_REM = 2.5;

interface SkillRowProps {
  readonly row: Skill;
  readonly plan: JumpPlan | undefined;
  readonly screen: SkillsScreen;
  readonly inFolder: boolean;
}

/** One skill of the list. A press opens its page, unless it is for one of the buttons. */
export const SkillRow = memo(function SkillRow({ row, plan, screen, inFolder }: SkillRowProps) {
  const { id, name, description, mark, updatedAt } = row;
  const state = rowState(row);
  const element = useRef<HTMLLIElement>(null);
  // The tint appears at once and fades over a second when it ends. The attribute must be absent
  // rather than "false", since the styles only ask whether it is there; hence `|| undefined`
  // below.
  const isTinted = useHighlight(element, id, screen);

  const press = ({ target, currentTarget }: MouseEvent<HTMLElement>) => {
    // Presses in the row's menu arrive here, too.
    if (!(target instanceof Element) || !currentTarget.contains(target)) return;
    // Buttons have their own handlers, and the blocked sign, which has the role "img", only shows
    // a hint. Without this test a press on the switch would also open the page.
    if (!target.closest('button, [role="img"]')) screen.open(id);
  };
  const pressKey = (event: KeyboardEvent) => {
    // Enter on an inner button bubbles up to here as well. Only a row that has the focus itself,
    // as after a jump, opens by this path.
    if (event.key !== 'Enter' || event.target !== event.currentTarget) return;
    // The page's first button has the focus before the key is let go, and would take it for a press.
    event.preventDefault();
    screen.open(id);
  };
  return (
    <li
      ref={element}
      tabIndex={-1}
      aria-label={`${name}: ${STATE_HINT[state]}`}
      data-skill-row={name}
      data-skill-id={id}
      data-skill-mark={mark ?? ''}
      data-skill-state={state}
      data-tinted={isTinted || undefined}
      onClick={press}
      onKeyDown={pressKey}
      style={{ height: `${ROW_HEIGHT_REM}rem` }}
      className={mergeClasses(
        'relative isolate flex cursor-pointer items-center gap-2.5 rounded-control pr-1 pl-2 -outline-offset-2 not-has-[button:hover]:hover:bg-muted/60',
        'before:absolute before:inset-0 before:-z-1 before:rounded-control before:bg-primary/12 before:opacity-0 before:transition-opacity before:duration-1000 data-tinted:before:opacity-100 data-tinted:before:duration-0',
        inFolder && 'ml-5.5',
      )}
    >
      <SkillSwitch row={row} onToggle={() => screen.toggle(row)} />
      <button
        type="button"
        onClick={() => screen.open(id)}
        className={mergeClasses(
          'max-w-1/2 shrink-0 truncate rounded-control text-small font-medium hover:underline',
          state !== 'on' && 'text-muted-foreground',
        )}
      >
        {name}
      </button>
      {mark && <MarkChip label={MARK_LABEL[mark]} onJump={plan && (() => screen.jump(plan))} />}
      {state === 'off' && <Chip>выключен</Chip>}
      <span className="min-w-0 flex-1 truncate text-small text-muted-foreground">{description}</span>
      {updatedAt !== null && <RowTime at={Date.parse(updatedAt)} />}
      <RowMenu row={row} screen={screen} />
    </li>
  );
});

/**
 * Tells whether the row is tinted, and brings it into view when it has just been added or is the
 * target of a jump. Both effects also run when the row is first drawn, so they work for a row that
 * was not on the page until it was wanted.
 */
function useHighlight(element: { readonly current: HTMLElement | null }, id: string, screen: SkillsScreen): boolean {
  const isNew = useSelected(screen, ({ justAdded }) => justAdded === id);
  const isLit = useSelected(screen, ({ lit }) => lit.includes(id));
  // Selects the object and not a boolean: the effect below depends on it, so a new spotlight on
  // the same row can scroll and focus again.
  const spotlight = useSelected(screen, (state) => (state.spotlight?.id === id ? state.spotlight : null));
  useEffect(() => {
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    // A new row scrolls into view smoothly unless the person prefers reduced motion, and it
    // doesn't take the focus.
    if (isNew) element.current?.scrollIntoView({ block: 'center', behavior: isCalm ? 'auto' : 'smooth' });
  }, [isNew, element]);
  useEffect(() => {
    if (!spotlight) return;
    element.current?.scrollIntoView({ block: 'center' });
    // The row is already centred, so the focus must not scroll it once more. The `tabIndex` of -1
    // on the row is what lets it take the focus at all.
    element.current?.focus({ preventScroll: true });
  }, [spotlight, element]);
  return isNew || isLit || spotlight !== null;
}

interface SkillSwitchProps {
  readonly row: Skill;
  readonly onToggle: () => void;
}

function SkillSwitch({ row, onToggle }: SkillSwitchProps) {
  const state = rowState(row);
  const hint = STATE_HINT[state];
  // An overridden skill has nothing to switch, so a sign with the reason stands in place of the
  // button, in the same size to keep the names in line.
  if (state === 'blocked') {
    return (
      <Hint text={hint}>
        <span
          role="img"
          aria-label={hint}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: whoever works by keyboard reads the hint, too
          tabIndex={0}
          className="grid h-4 w-7 shrink-0 cursor-default place-items-center rounded-full text-muted-foreground"
        >
          <Ban aria-hidden="true" size={15} />
        </span>
      </Hint>
    );
  }
  // The label reads the same in both states; `aria-pressed` alone tells on from off, and the
  // colours and the knob follow it.
  return (
    <Hint text={hint}>
      <button
        type="button"
        aria-pressed={state === 'on'}
        aria-label={`Навык ${row.name}: включён у меня`}
        onClick={onToggle}
        className="group/switch flex h-4 w-7 shrink-0 items-center rounded-full bg-field-border px-0.5 transition-colors aria-pressed:bg-primary"
      >
        <span
          aria-hidden="true"
          className="size-3 rounded-full bg-card transition-transform group-aria-pressed/switch:translate-x-3"
        />
      </button>
    </Hint>
  );
}

const CHIP = 'flex shrink-0 items-center gap-1 rounded-[0.4em] bg-muted px-1.5 text-caption text-muted-foreground';

function Chip({ children }: { readonly children: string }) {
  return <span className={CHIP}>{children}</span>;
}

interface MarkChipProps {
  readonly label: string;
  /** Undefined where there is nowhere to go. */
  readonly onJump: (() => void) | undefined;
}

function MarkChip({ label, onJump }: MarkChipProps) {
  // A mark can stand without a plan, when no other row of that name is in the list. The chip then
  // only informs.
  if (!onJump) return <Chip>{label}</Chip>;
  return (
    <button
      type="button"
      aria-label={`${label}: перейти к записи, о которой сказано`}
      onClick={onJump}
      className={`${CHIP} transition-colors hover:text-foreground`}
    >
      {label}
      <ArrowRight aria-hidden="true" size={12} />
    </button>
  );
}

function RowTime({ at }: { readonly at: number }) {
  // The hook has to run on every draw, so the test for an unreadable date, which `Date.parse`
  // gives as NaN, comes after it.
  const told = useRelativeTime(at);
  return Number.isNaN(at) ? null : (
    <time className="shrink-0 text-caption whitespace-nowrap text-muted-foreground tabular-nums">{told}</time>
  );
}

function RowMenu({ row, screen }: Pick<SkillRowProps, 'row' | 'screen'>) {
  const { hasMenu } = rowActions(row);
  // The times of all rows stand in one line.
  if (!hasMenu) return <span className="w-7 shrink-0" />;
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          size="icon"
          aria-label={`Что можно с «${row.name}»`}
          className="size-7 text-muted-foreground hover:text-foreground"
        >
          <Ellipsis aria-hidden="true" size={16} />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <RowMenuItems row={row} screen={screen} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

function RowMenuItems({ row, screen }: Pick<SkillRowProps, 'row' | 'screen'>) {
  const { canToggle, canCopy, canDelete } = rowActions(row);
  // Read here and not in the row, so that a change redraws only these items. While busy, copying
  // and deleting are disabled, but switching is not.
  const busy = useSelected(screen, (state) => state.busy);
  return (
    <>
      {canToggle && (
        <DropdownMenuItem
          onSelect={(event) => {
            // Preventing the default keeps the menu open after the switch, so its label can be
            // seen to change. The other items let it close.
            event.preventDefault();
            screen.toggle(row);
          }}
        >
          <Power />
          {row.enabled ? 'Выключить' : 'Включить'}
        </DropdownMenuItem>
      )}
      {canCopy && (
        <DropdownMenuItem disabled={busy} onSelect={() => void screen.copy(row)}>
          <Copy />
          Создать копию
        </DropdownMenuItem>
      )}
      {canDelete && (canToggle || canCopy) && <DropdownMenuSeparator />}
      {canDelete && (
        <DropdownMenuItem
          disabled={busy}
          onSelect={() => screen.askToDelete(row)}
          className="text-destructive [&>svg]:text-current"
        >
          <Trash2 />
          Удалить
        </DropdownMenuItem>
      )}
    </>
  );
}
