/*
 * Draws the row with back, forward, reload, the address bar and a menu of page actions for one
 * tab. It holds no state: presses reach the parent as a NavigateAction or a plain callback, and
 * what is on or off follows from the tab alone. The remaining props go through to AddressBar as
 * they came.
 */
import type { LucideIcon } from 'lucide-react';
import ArrowLeft from 'lucide-react/icons/arrow-left';
import ArrowRight from 'lucide-react/icons/arrow-right';
import Copy from 'lucide-react/icons/copy';
import EllipsisVertical from 'lucide-react/icons/ellipsis-vertical';
import ExternalLink from 'lucide-react/icons/external-link';
import RefreshCw from 'lucide-react/icons/refresh-cw';
import RotateCw from 'lucide-react/icons/rotate-cw';
import type { BrowserTab, NavigateAction } from '../../../shared/browser-thread.ts';
import { Button } from '../../kit/button.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../../kit/dropdown-menu.tsx';
import { Hint } from '../../kit/tooltip.tsx';
import { AddressBar, type AddressBarProps } from './address-bar.tsx';
import { connectionOf, editableAddress } from './address-view.ts';

/**
 * The two omitted props are worked out from tab in the toolbar, so a parent can't pass an address
 * or a connection that disagrees with the tab.
 */
interface BrowserToolbarProps extends Omit<AddressBarProps, 'shown' | 'connection'> {
  readonly tab: BrowserTab | null;
  readonly onNavigate: (action: NavigateAction) => void;
  readonly onOpenOutside: () => void;
  readonly onCopyAddress: () => void;
}

export function BrowserToolbar({ tab, onNavigate, onOpenOutside, onCopyAddress, ...address }: BrowserToolbarProps) {
  // A null tab gives an empty url, which turns off reload and the menu; back and forward are off
  // as well, and the connection is null. The bar prefers tab.asked to url, while hasPage looks at
  // url alone: a tab with asked set and an empty url shows that address but can't be reloaded.
  const url = tab?.url ?? '';
  const hasPage = url !== '';
  return (
    <div className="flex h-11 shrink-0 items-center gap-0.5 px-2">
      <ToolbarButton label="Назад" icon={ArrowLeft} off={!tab?.canGoBack} onClick={() => onNavigate('back')} />
      <ToolbarButton label="Вперёд" icon={ArrowRight} off={!tab?.canGoForward} onClick={() => onNavigate('forward')} />
      <ToolbarButton label="Обновить" icon={RotateCw} off={!hasPage} onClick={() => onNavigate('reload')} />
      <div className="mx-1 flex min-w-0 flex-1">
        <AddressBar {...address} shown={editableAddress(tab?.asked ?? url)} connection={tab && connectionOf(tab)} />
      </div>
      <PageMenu
        disabled={!hasPage}
        onOpenOutside={onOpenOutside}
        onCopyAddress={onCopyAddress}
        onReloadFresh={() => onNavigate('reload-fresh')}
      />
    </div>
  );
}

/**
 * Dimming here hangs on aria-disabled. PageMenu adds the disabled variant because its button is
 * turned off through the menu trigger's disabled, not through off.
 */
const QUIET = 'text-muted-foreground hover:text-foreground aria-disabled:opacity-45';

interface ToolbarButtonProps {
  readonly label: string;
  readonly icon: LucideIcon;
  readonly off: boolean;
  readonly onClick: () => void;
}

/**
 * The icon comes as a component and is renamed with a capital, since JSX takes a lowercase tag for
 * a plain HTML element. It is hidden from assistive technology, so the label has to serve as the
 * accessible name besides being the tooltip.
 */
function ToolbarButton({ label, icon: Icon, off, onClick }: ToolbarButtonProps) {
  return (
    <Hint text={label} side="bottom">
      <Button size="icon" aria-label={label} off={off} onClick={onClick} className={QUIET}>
        <Icon aria-hidden="true" size={17} />
      </Button>
    </Hint>
  );
}

interface PageMenuProps {
  readonly disabled: boolean;
  readonly onOpenOutside: () => void;
  readonly onCopyAddress: () => void;
  readonly onReloadFresh: () => void;
}

/**
 * With asChild the trigger uses the Button as its own element, so no second button is nested in
 * it. Disabling the trigger keeps the menu from being opened without a page, which is why the
 * items carry no check of their own.
 */
function PageMenu({ disabled, onOpenOutside, onCopyAddress, onReloadFresh }: PageMenuProps) {
  return (
    <DropdownMenu>
      <Hint text="Действия со страницей" side="bottom">
        <DropdownMenuTrigger asChild disabled={disabled}>
          <Button size="icon" aria-label="Действия со страницей" className={`${QUIET} disabled:opacity-45`}>
            <EllipsisVertical aria-hidden="true" size={17} />
          </Button>
        </DropdownMenuTrigger>
      </Hint>
      <DropdownMenuContent align="end">
        <DropdownMenuItem onSelect={onOpenOutside}>
          <ExternalLink aria-hidden="true" />
          Открыть в обычном браузере
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={onCopyAddress}>
          <Copy aria-hidden="true" />
          Копировать адрес
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={onReloadFresh}>
          <RefreshCw aria-hidden="true" />
          Обновить без кэша
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
