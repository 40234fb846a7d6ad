/*
 * Draws the toggle buttons for the context column, the browser and the dashboard, all through one
 * shared button. The caller owns the state: each mode comes in as a pressed flag and a toggle, and
 * a press only calls that toggle. The browser and dashboard buttons are left out when their props
 * are, while the context button is drawn regardless. The label, the tooltip and the pressed look
 * all follow from the flag.
 */
import ChartColumn from 'lucide-react/icons/chart-column';
import Globe from 'lucide-react/icons/globe';
import PanelRight from 'lucide-react/icons/panel-right';
import type { ReactNode } from 'react';
import { BROWSER_SHORTCUT_KEYS } from '../../../shared/browser-shortcuts.ts';
import { Button } from '../../kit/button.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../kit/tooltip.tsx';
import { chordLabel } from '../../shortcuts/chords.ts';

interface Mode {
  readonly pressed: boolean;
  readonly toggle: () => void;
}

interface ChatModeButtonsProps {
  readonly context: Mode & { readonly fresh: boolean };
  readonly browser?: Mode;
  /**
   * The dashboard button is off only when nothing is available and none is shown. With pressed
   * true and available false it still works, so that an open dashboard can be hidden.
   */
  readonly dashboard?: Mode & { readonly available: boolean };
}

/** Show and hide what accompanies a chat. */
export function ChatModeButtons({ context, browser, dashboard }: ChatModeButtonsProps) {
  return (
    <>
      <ModeButton
        pressed={context.pressed}
        fresh={context.fresh}
        openLabel="Открыть контекст"
        hideLabel="Скрыть контекст"
        hint=": файлы, дашборды и задачи чата"
        icon={<PanelRight aria-hidden="true" size={18} />}
        onClick={context.toggle}
      />
      {browser && (
        <ModeButton
          pressed={browser.pressed}
          openLabel="Открыть браузер"
          hideLabel="Скрыть браузер"
          hint={` (${chordLabel(BROWSER_SHORTCUT_KEYS['toggle-panel']).hint})`}
          icon={<Globe aria-hidden="true" size={18} />}
          onClick={browser.toggle}
        />
      )}
      {dashboard && (
        <ModeButton
          pressed={dashboard.pressed}
          openLabel="Открыть дашборд"
          hideLabel="Скрыть дашборд"
          disabledHint={dashboard.available || dashboard.pressed ? null : 'В этом чате пока нет дашбордов'}
          icon={<ChartColumn aria-hidden="true" size={18} />}
          onClick={dashboard.toggle}
        />
      )}
    </>
  );
}

interface ModeButtonProps {
  readonly pressed: boolean;
  readonly openLabel: string;
  readonly hideLabel: string;
  /** Follows the label where it is explained. */
  readonly hint?: string;
  /** Why there is nothing to show. */
  readonly disabledHint?: string | null;
  /**
   * Adds a dot to the icon and, because the dot is hidden from screen readers, a sentence that
   * only they get.
   */
  readonly fresh?: boolean;
  readonly icon: ReactNode;
  readonly onClick: () => void;
}

/**
 * A null disabledHint means that the button works; a string both turns it off and replaces the
 * label and hint in the tooltip.
 */
function ModeButton({
  pressed,
  openLabel,
  hideLabel,
  hint = '',
  disabledHint = null,
  fresh = false,
  icon,
  onClick,
}: ModeButtonProps) {
  // Names what a press will do, not the present state: a pressed button reads as the one that
  // hides.
  const label = pressed ? hideLabel : openLabel;
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button
          size="icon"
          aria-label={label}
          aria-pressed={pressed}
          off={disabledHint !== null}
          // Whoever writes goes on writing.
          onMouseDown={(press) => press.preventDefault()}
          onClick={onClick}
          className="relative text-muted-foreground hover:text-foreground aria-pressed:bg-primary/10 aria-pressed:text-primary"
        >
          {icon}
          {fresh && <span aria-hidden="true" className="absolute top-1 right-1 size-2 rounded-full bg-primary" />}
        </Button>
      </TooltipTrigger>
      {fresh && <span className="sr-only">В контексте есть новое</span>}
      <TooltipContent>{disabledHint ?? label + hint}</TooltipContent>
    </Tooltip>
  );
}
