/*
 * Draws the row of tabs over the browser panel, and the buttons after them, from the BrowserThread
 * it is given. No state is kept here: presses go out through the callbacks, and the row changes
 * once a new thread comes in. For each tab, tabLabel finds the words and TabIcon the mark, and Tab
 * hands both to PanelTab.
 */
import Plus from 'lucide-react/icons/plus';
import Undo2 from 'lucide-react/icons/undo-2';
import { BROWSER_SHORTCUT_KEYS } from '../../../shared/browser-shortcuts.ts';
import type { BrowserTab, BrowserThread } from '../../../shared/browser-thread.ts';
import { Button } from '../../kit/button.tsx';
import { PanelStrip, PanelTab } from '../../kit/panel-strip.tsx';
import { Hint } from '../../kit/tooltip.tsx';
import { chordLabel } from '../../shortcuts/chords.ts';
import { hostOfAddress } from './address-view.ts';
import { SiteIcon } from './site-icon.tsx';

const NEW_TAB_LABEL = 'Новая вкладка';
export const RESTORE_PRESET_LABEL = 'Восстановить вкладки пресета';

interface BrowserTabStripProps {
  readonly thread: BrowserThread;
  readonly onSelect: (tabId: string) => void;
  readonly onCloseTab: (tabId: string) => void;
  readonly onNew: () => void;
  /** Absent where the chat has no sites of a preset. */
  readonly restorePreset?: { readonly missing: number; readonly onRestore: () => void } | undefined;
  readonly maximized: boolean;
  readonly onToggleMaximized: () => void;
  readonly onClosePanel: () => void;
}

/**
 * The restore button is drawn only when restorePreset is given. It stays in place but is passed as
 * off while missing is 0, so the row doesn't jump as preset sites are opened and closed.
 */
export function BrowserTabStrip({
  thread,
  restorePreset,
  onSelect,
  onCloseTab,
  onNew,
  ...panel
}: BrowserTabStripProps) {
  // With no tabs, one active placeholder is drawn: its tab is null, pressing it does nothing, and
  // it gets no onClose. Otherwise activeTabId marks the active tab, and an id that matches none
  // leaves all of them inactive.
  const { tabs, activeTabId } = thread;
  return (
    <PanelStrip
      tabs={
        tabs.length === 0 ? (
          <Tab tab={null} active onSelect={() => {}} />
        ) : (
          tabs.map((tab) => (
            <Tab
              key={tab.id}
              tab={tab}
              active={tab.id === activeTabId}
              onSelect={() => onSelect(tab.id)}
              onClose={() => onCloseTab(tab.id)}
            />
          ))
        )
      }
      after={
        <>
          <StripButton
            label={NEW_TAB_LABEL}
            hint={`${NEW_TAB_LABEL} (${chordLabel(BROWSER_SHORTCUT_KEYS['new-tab']).hint})`}
            icon={<Plus aria-hidden="true" size={18} />}
            onClick={onNew}
          />
          {restorePreset && (
            <StripButton
              label={RESTORE_PRESET_LABEL}
              icon={<Undo2 aria-hidden="true" size={16} />}
              off={restorePreset.missing === 0}
              onClick={restorePreset.onRestore}
            />
          )}
        </>
      }
      maximized={panel.maximized}
      maximizeLabel="Развернуть браузер"
      restoreLabel="Свернуть браузер"
      closeLabel="Закрыть браузер"
      closeKeys={chordLabel(BROWSER_SHORTCUT_KEYS['toggle-panel']).hint}
      onToggleMaximized={panel.onToggleMaximized}
      onClose={panel.onClosePanel}
    />
  );
}

interface StripButtonProps {
  readonly label: string;
  readonly hint?: string;
  readonly icon: React.ReactNode;
  readonly off?: boolean;
  readonly onClick: () => void;
}

/**
 * The hint falls back to the label, which is also the accessible name because the button shows
 * only an icon. The new-tab button passes a longer hint, so its keys are read in the tooltip and
 * stay out of the aria-label.
 */
function StripButton({ label, hint = label, icon, off = false, onClick }: StripButtonProps) {
  return (
    <Hint text={hint} side="bottom">
      <Button
        size="icon"
        aria-label={label}
        off={off}
        onClick={onClick}
        className="text-muted-foreground hover:text-foreground"
      >
        {icon}
      </Button>
    </Hint>
  );
}

interface TabProps {
  /** Null stands for the first tab of a browser that has none. */
  readonly tab: BrowserTab | null;
  readonly active: boolean;
  readonly onSelect: () => void;
  readonly onClose?: () => void;
}

/**
 * The note is empty for a tab without an address. Otherwise the agent's phrases come first and the
 * address last, joined by a full stop and a space.
 */
function Tab({ tab, active, onSelect, onClose }: TabProps) {
  const label = tabLabel(tab);
  return (
    <PanelTab
      active={active}
      icon={<TabIcon tab={tab} />}
      label={label}
      title={label}
      note={tab?.url ? [...agentNotes(tab), tab.url].join('. ') : ''}
      closeLabel={`Закрыть вкладку «${label}»`}
      onSelect={onSelect}
      onClose={onClose}
    />
  );
}

/**
 * Falls from the title to the host, then to the whole address. A title equal to the address counts
 * as no title, so such a tab is called by its host. A null tab and one with an empty url both read
 * as a new tab.
 */
export function tabLabel(tab: BrowserTab | null): string {
  if (!tab?.url) return NEW_TAB_LABEL;
  const { title, url } = tab;
  return title !== '' && title !== url ? title : (hostOfAddress(url) ?? url);
}

/**
 * The two conditions are independent, so the list holds none, one or two phrases, with who opened
 * the tab first.
 */
function agentNotes({ openedBy, agentWorking }: BrowserTab): readonly string[] {
  return [
    ...(openedBy === 'assistant' ? ['Открыл ассистент'] : []),
    ...(agentWorking ? ['Ассистент работает на этой вкладке'] : []),
  ];
}

/**
 * The agent's mark wins over both the site's icon and loading: a tab that is loading while the
 * assistant works on it shows the dot, without the breathing animation.
 */
function TabIcon({ tab }: Pick<TabProps, 'tab'>) {
  if (tab?.agentWorking) {
    return (
      <span data-agent-mark="" className="flex size-4 items-center justify-center">
        <span className="size-2 rounded-full bg-primary" />
      </span>
    );
  }
  return (
    <span className={tab?.loading ? 'block animate-breathe' : ''}>
      <SiteIcon icon={tab?.icon ?? null} />
    </span>
  );
}
