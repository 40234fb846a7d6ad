/*
 * Radix tabs in the look of the kit; root and panel are passed through unchanged.
 */
import { Tabs as Primitive } from 'radix-ui';
import { createPiece } from './create-piece.tsx';

export const Tabs = Primitive.Root;
export const TabPanel = Primitive.Content;

/** Named by `aria-label`. */
export const TabList = createPiece(Primitive.List, 'tab-list', 'flex shrink-0 gap-5 border-b border-border');

/**
 * The negative margin lays the tab's border over that of the list; Radix sets `data-state` to
 * `active` on the chosen tab.
 */
export const Tab = createPiece(
  Primitive.Trigger,
  'tab',
  '-mb-px border-b-2 border-transparent pb-2 font-medium text-muted-foreground transition-colors hover:text-foreground data-[state=active]:border-primary data-[state=active]:text-foreground',
);
