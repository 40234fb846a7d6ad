import { type ComponentProps, type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import { moveActiveIndex } from '../../kit/move-active-index.ts';

interface MenuEntriesProps {
  /** The level that the person comes back from: the entry that leads there has the focus, or else the first. */
  readonly focusOn?: string;
  readonly children: ReactNode;
}

/** One level of a menu, whose entries the arrows go through. */
export function MenuEntries({ focusOn, children }: MenuEntriesProps) {
  const menu = useRef<HTMLDivElement>(null);
  const entries = () => [...(menu.current?.querySelectorAll('button') ?? [])];
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when it appears
  useLayoutEffect(() => {
    const from = entries().find(({ dataset }) => dataset.level !== undefined && dataset.level === focusOn);
    (from ?? entries()[0])?.focus({ preventScroll: true });
  }, []);
  const moveFocus = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    const all = entries();
    const focused = document.activeElement;
    const next = moveActiveIndex(
      focused instanceof HTMLButtonElement ? all.indexOf(focused) : -1,
      event.key,
      all.length,
    );
    event.preventDefault();
    if (next !== null) all[next]?.focus();
  };
  return (
    <div ref={menu} role="menu" onKeyDown={moveFocus}>
      {children}
    </div>
  );
}

export const MenuDivider = () => <div aria-hidden="true" className="-mx-1 my-1 h-px bg-border" />;

interface MenuEntryProps extends ComponentProps<'button'> {
  readonly icon: ReactNode;
  readonly end?: ReactNode;
}

export function MenuEntry({ icon, end, children, ...button }: MenuEntryProps) {
  return (
    <button
      type="button"
      role="menuitem"
      // One entry is marked, whichever way it was reached.
      onMouseMove={({ currentTarget }) => currentTarget.focus()}
      className="flex w-full items-center gap-2 rounded-control px-2.5 py-1.5 text-left outline-none focus:bg-muted [&_svg]:size-4 [&_svg]:shrink-0 [&>svg]:text-muted-foreground"
      {...button}
    >
      {icon}
      <span className="min-w-0 flex-1 truncate">{children}</span>
      <span className="shrink-0 text-muted-foreground tabular-nums">{end}</span>
    </button>
  );
}
