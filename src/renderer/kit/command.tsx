/*
 * Styles the parts of cmdk's command menu for the rest of the interface. Filtering, selection and
 * keyboard handling stay with cmdk. Input, list and separator are wrapped once more below, to add
 * an icon, a label or an attribute.
 */
import { Command as Primitive } from 'cmdk';
import Search from 'lucide-react/icons/search';
import type { ComponentProps } from 'react';
import { createPiece } from './create-piece.tsx';

const Input = createPiece(
  Primitive.Input,
  'command-input',
  'h-12 min-w-0 flex-1 bg-transparent outline-none placeholder:text-placeholder',
);
/**
 * At most 28rem high, or 60% of the window's height where that is less; beyond it the list
 * scrolls.
 */
const List = createPiece(
  Primitive.List,
  'command-list',
  'max-h-[min(28rem,60vh)] scroll-py-1.5 overflow-x-hidden overflow-y-auto p-1.5 outline-none',
);

export const Command = createPiece(Primitive, 'command', 'flex flex-col overflow-hidden text-foreground');
/**
 * cmdk draws the heading itself, so it is styled from the group through the attribute it carries.
 */
export const CommandGroup = createPiece(
  Primitive.Group,
  'command-group',
  '**:[[cmdk-group-heading]]:px-2.5 **:[[cmdk-group-heading]]:pt-2 **:[[cmdk-group-heading]]:pb-1 **:[[cmdk-group-heading]]:text-caption **:[[cmdk-group-heading]]:font-medium **:[[cmdk-group-heading]]:text-muted-foreground',
);
const Separator = createPiece(Primitive.Separator, 'command-separator', '-mx-1.5 my-1.5 h-px bg-border');
/**
 * cmdk marks the current item with `data-selected`, whether keyboard or pointer chose it, so the
 * highlight hangs on that and not on hover.
 */
export const CommandItem = createPiece(
  Primitive.Item,
  'command-item',
  'flex cursor-default items-center gap-2.5 rounded-control px-2.5 py-2 select-none data-[disabled=true]:pointer-events-none data-[disabled=true]:opacity-50 data-[selected=true]:bg-muted [&>svg]:size-4 [&>svg]:shrink-0 [&>svg]:text-muted-foreground',
);

export function CommandInput(props: ComponentProps<typeof Primitive.Input>) {
  return (
    <div data-slot="command-input-wrapper" className="flex items-center gap-2.5 border-b border-border px-4">
      <Search aria-hidden="true" size={16} className="shrink-0 text-muted-foreground" />
      <Input {...props} />
    </div>
  );
}

export function CommandList(props: ComponentProps<typeof Primitive.List>) {
  // The label comes before the props, so a caller can give its own.
  return <List label="Варианты" {...props} />;
}

/** For the eye alone: in a list of options nothing else has a place. */
export function CommandSeparator(props: ComponentProps<typeof Primitive.Separator>) {
  return <Separator aria-hidden="true" {...props} />;
}
