/*
 * Draws the side panel's upper edge: a scrolling row of tabs, then the buttons that maximize and
 * close the panel. Nothing here keeps state; whether the panel is maximized and which tab is
 * active come in as props, and each press goes back out through a callback. PanelStrip takes its
 * tabs as ready nodes, and PanelTab, which draws one, meets it through the DOM: `aria-current` on
 * the tab's button is what the strip's selector looks for, and an active tab scrolls itself into
 * the strip's view.
 */
import Maximize2 from 'lucide-react/icons/maximize-2';
import Minimize2 from 'lucide-react/icons/minimize-2';
import X from 'lucide-react/icons/x';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { Button } from './button.tsx';
import { Hint } from './tooltip.tsx';
import { useKeptFocus } from './use-kept-focus.ts';

interface PanelStripProps {
  readonly tabs: ReactNode;
  /** Behind the last tab. */
  readonly after?: ReactNode;
  readonly maximized: boolean;
  readonly maximizeLabel: string;
  readonly restoreLabel: string;
  readonly closeLabel: string;
  /** Close it, too. */
  readonly closeKeys?: string;
  readonly onToggleMaximized: () => void;
  readonly onClose: () => void;
}

/** The upper edge of the side panel: what is open in it, and its own buttons. */
export function PanelStrip({ tabs, after, maximized, onToggleMaximized, onClose, ...labels }: PanelStripProps) {
  // `closeKeys` is only text for the hint, as is the "Esc" beside the restore label: no key is
  // listened for here, so both must match what the owner of the panel binds.
  const { maximizeLabel, restoreLabel, closeLabel, closeKeys } = labels;
  const list = useRef<HTMLElement>(null);
  // Matches the button of the active tab. PanelTab passes undefined rather than false for the
  // others, because React would write `aria-current="false"`, and this selector would match that
  // too.
  useKeptFocus(list, '[aria-current]');
  return (
    <div className="flex h-12 shrink-0 items-center gap-1 border-b border-border bg-(--panel-strip-bg) pr-[calc(0.5rem+var(--panel-controls-inset))] pl-2">
      <nav
        ref={list}
        aria-label="Вкладки чата"
        // Wheels turn up and down only.
        onWheel={({ deltaX, deltaY, currentTarget }) => deltaX === 0 && currentTarget.scrollBy({ left: deltaY })}
        className="flex h-full min-w-0 flex-1 scroll-pr-18 items-center gap-1 overflow-x-auto"
      >
        {tabs}
        {after && <div className="sticky right-0 flex shrink-0 items-center gap-1 bg-(--panel-strip-bg)">{after}</div>}
      </nav>
      <Hint text={maximized ? `${restoreLabel} (Esc)` : maximizeLabel} side="bottom">
        <Button
          size="icon"
          aria-label={maximized ? restoreLabel : maximizeLabel}
          onClick={onToggleMaximized}
          className="text-muted-foreground hover:text-foreground"
        >
          {maximized ? <Minimize2 aria-hidden="true" size={16} /> : <Maximize2 aria-hidden="true" size={16} />}
        </Button>
      </Hint>
      <Hint text={closeKeys ? `${closeLabel} (${closeKeys})` : closeLabel} side="bottom">
        <Button
          size="icon"
          aria-label={closeLabel}
          onClick={onClose}
          className="text-muted-foreground hover:text-foreground"
        >
          <X aria-hidden="true" size={18} />
        </Button>
      </Hint>
    </div>
  );
}

interface PanelTabProps {
  readonly active: boolean;
  readonly icon: ReactNode;
  readonly label: string;
  readonly title: string;
  /** More about it, for whoever rests the pointer there. */
  readonly note?: string;
  readonly closeLabel: string;
  readonly onSelect: () => void;
  /** Absent for one that stays. */
  readonly onClose?: (() => void) | undefined;
}

/** One of the side panel's pages. A tab that has little room shows its icon alone. */
export function PanelTab({ active, icon, label, title, note, closeLabel, onSelect, onClose }: PanelTabProps) {
  // The tab starts at 13rem and shrinks to 2rem, or to 8rem while active. Its title and close
  // button appear from 5.5rem, so the active one keeps both in a crowded strip, while a narrow one
  // can still be closed with the middle button.
  const tab = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // Done before the browser paints, so the strip isn't seen at its old place first. "nearest"
    // leaves a tab alone that is already in full view, and the strip's `scroll-pr-18` stops it
    // short of the right edge, where the sticky `after` block would cover it.
    if (active) tab.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [active]);
  return (
    <div
      ref={tab}
      data-active={active || undefined}
      className="group/tab @container flex h-8 max-w-52 min-w-8 flex-[0_1_13rem] items-center rounded-control text-small text-muted-foreground transition-colors hover:bg-muted/60 data-active:min-w-32 data-active:bg-muted data-active:text-foreground"
    >
      <button
        type="button"
        aria-label={label}
        aria-current={active || undefined}
        title={[title, note].filter(Boolean).join(' · ')}
        onClick={onSelect}
        onAuxClick={(press) => press.button === 1 && onClose?.()}
        className="flex h-full min-w-0 flex-1 items-center justify-center gap-2 rounded-[inherit] px-2 -outline-offset-2 @min-[5.5rem]:justify-start @min-[5.5rem]:pr-1"
      >
        <span aria-hidden="true" className="shrink-0">
          {icon}
        </span>
        <span className="hidden min-w-0 truncate @min-[5.5rem]:inline">{title}</span>
      </button>
      {onClose && (
        <button
          type="button"
          aria-label={closeLabel}
          onClick={onClose}
          className="mr-1 hidden size-6 shrink-0 items-center justify-center rounded-control -outline-offset-2 hover:bg-border hover:text-foreground @min-[5.5rem]:flex"
        >
          <X aria-hidden="true" size={14} />
        </button>
      )}
    </div>
  );
}
