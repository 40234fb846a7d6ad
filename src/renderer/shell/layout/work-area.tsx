import type { ReactNode } from 'react';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { ResizableHandle } from './resizable-handle.tsx';
import { useSidePanelWidth, useSidePanelWidthVariable } from './use-side-panel-width.ts';

export interface WorkAreaSlots {
  /** The main column. */
  readonly children: ReactNode;
  /** The side panel. */
  readonly aside?: ReactNode;
  /** It fills the main column, under what stands at the top there. */
  readonly asideMaximized?: boolean;
  /** A screen over both, which can't be reached then. */
  readonly cover?: ReactNode;
}

/** All that stands beside the sidebar, whose width is 0 while it is hidden. */
export function WorkArea({
  children,
  aside,
  asideMaximized,
  cover,
  sidebarWidth,
}: WorkAreaSlots & { sidebarWidth: number }) {
  const covered = Boolean(cover);
  const beside = Boolean(aside) && !asideMaximized;
  const under = Boolean(aside) && !beside;
  const { width, bounds, resize, remember, reset } = useSidePanelWidth(beside, sidebarWidth);
  useSidePanelWidthVariable(beside && !covered ? width : null);

  return (
    <div className="relative flex min-w-0 flex-1">
      <div inert={covered} className={mergeClasses('flex min-w-0 flex-1', under && 'flex-col')}>
        <div id="main" className={mergeClasses('flex min-w-0 flex-col', !under && 'flex-1')}>
          {children}
        </div>
        {beside && (
          <ResizableHandle
            label="Ширина правой панели"
            panel="right"
            width={width}
            bounds={bounds}
            onResize={resize}
            onResized={remember}
            onDoubleClick={reset}
          />
        )}
        {aside && (
          <div
            id="aside"
            style={{ width: beside ? width : undefined }}
            className={mergeClasses('flex flex-col overflow-hidden', beside ? 'shrink-0' : 'min-h-0 flex-1')}
          >
            {aside}
          </div>
        )}
      </div>
      {covered && (
        <div data-overlay className="absolute inset-0 z-20 flex flex-col bg-background">
          {cover}
        </div>
      )}
    </div>
  );
}
