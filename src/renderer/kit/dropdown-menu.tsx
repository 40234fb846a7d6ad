import Check from 'lucide-react/icons/check';
import ChevronRight from 'lucide-react/icons/chevron-right';
import Circle from 'lucide-react/icons/circle';
import { DropdownMenu as Menu } from 'radix-ui';
import type { ComponentProps, ReactNode } from 'react';
import { createPiece } from './create-piece.tsx';
import { focusTaken } from './focus-return.ts';
import { layerPlace } from './layer-place.ts';

const GAP_PX = 4;
/** The surface's padding and border: entries of both menus stand on one line. */
const PADDING_PX = 5;

/** Above dialogs, which come into the page after the place where menus stand. */
const SURFACE =
  'z-60 max-h-(--radix-dropdown-menu-content-available-height) min-w-32 origin-(--radix-dropdown-menu-content-transform-origin) overflow-y-auto rounded-card border border-border bg-card p-1 text-small text-foreground shadow-floating outline-none data-[state=closed]:animate-shrink data-[state=open]:animate-grow';

const ITEM =
  'relative flex cursor-default items-center gap-2 rounded-control px-2.5 py-1.5 outline-none select-none data-disabled:pointer-events-none data-disabled:opacity-50 data-highlighted:bg-muted [&_svg]:size-4 [&_svg]:shrink-0 [&>svg]:text-muted-foreground';

const Content = createPiece(Menu.Content, 'dropdown-menu-content', SURFACE);
const SubTrigger = createPiece(Menu.SubTrigger, 'dropdown-menu-sub-trigger', `${ITEM} data-[state=open]:bg-muted`);
const SubContent = createPiece(Menu.SubContent, 'dropdown-menu-sub-content', SURFACE);
const CheckboxItem = createPiece(Menu.CheckboxItem, 'dropdown-menu-checkbox-item', `${ITEM} pl-8.5`);
const RadioItem = createPiece(Menu.RadioItem, 'dropdown-menu-radio-item', `${ITEM} pl-8.5`);

/** Never modal: that has the whole page styled anew, long lists with it. */
export const DropdownMenu = (props: ComponentProps<typeof Menu.Root>) => <Menu.Root modal={false} {...props} />;
export const DropdownMenuTrigger = createPiece(Menu.Trigger, 'dropdown-menu-trigger');
export const DropdownMenuItem = createPiece(Menu.Item, 'dropdown-menu-item', ITEM);
export const DropdownMenuRadioGroup = createPiece(Menu.RadioGroup, 'dropdown-menu-radio-group');
export const DropdownMenuLabel = createPiece(
  Menu.Label,
  'dropdown-menu-label',
  'px-2.5 pt-2 pb-1 text-caption font-medium tracking-wide text-muted-foreground uppercase',
);
export const DropdownMenuSeparator = createPiece(
  Menu.Separator,
  'dropdown-menu-separator',
  '-mx-1 my-1 h-px bg-border',
);
export const DropdownMenuSub = Menu.Sub;

interface DropdownMenuContentProps extends ComponentProps<typeof Menu.Content> {
  /** A press beside the menu reaches what lies there, instead of only closing the menu. */
  readonly passesPresses?: boolean;
}

export function DropdownMenuContent({ passesPresses, onCloseAutoFocus, ...props }: DropdownMenuContentProps) {
  const returnFocus = (event: Event) => {
    onCloseAutoFocus?.(event);
    // An entry may have opened a dialog, whose field keeps the focus.
    if (focusTaken()) event.preventDefault();
  };
  return (
    <>
      {!passesPresses && (
        <Menu.Portal container={layerPlace()}>
          {/* Dialogs switch the pointer off for all that isn't theirs. */}
          <div className="pointer-events-auto fixed inset-0 z-55" />
        </Menu.Portal>
      )}
      <Menu.Portal container={layerPlace()}>
        <Content sideOffset={GAP_PX} onCloseAutoFocus={returnFocus} {...props} />
      </Menu.Portal>
    </>
  );
}

export function DropdownMenuSubContent(props: ComponentProps<typeof Menu.SubContent>) {
  return (
    <Menu.Portal container={layerPlace()}>
      <SubContent sideOffset={GAP_PX} alignOffset={-PADDING_PX} {...props} />
    </Menu.Portal>
  );
}

export function DropdownMenuSubTrigger({ children, ...props }: ComponentProps<typeof Menu.SubTrigger>) {
  return (
    <SubTrigger {...props}>
      {children}
      <ChevronRight className="ml-auto" />
    </SubTrigger>
  );
}

export function DropdownMenuCheckboxItem({ children, ...props }: ComponentProps<typeof Menu.CheckboxItem>) {
  return (
    <CheckboxItem {...props}>
      <ChosenMark>
        <Check />
      </ChosenMark>
      {children}
    </CheckboxItem>
  );
}

export function DropdownMenuRadioItem({ children, ...props }: ComponentProps<typeof Menu.RadioItem>) {
  return (
    <RadioItem {...props}>
      <ChosenMark>
        <Circle className="scale-50 fill-current" />
      </ChosenMark>
      {children}
    </RadioItem>
  );
}

/** Drawn only while the item around it is checked. */
function ChosenMark({ children }: { children: ReactNode }) {
  return <Menu.ItemIndicator className="absolute left-2.5">{children}</Menu.ItemIndicator>;
}
