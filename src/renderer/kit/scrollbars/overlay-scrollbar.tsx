import { useEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { installOverlayScrollbar } from './install-overlay-scrollbar.ts';

const THUMB =
  'pointer-events-none fixed top-0 left-0 z-2147483647 touch-none rounded-full border-2 border-transparent bg-foreground/34 bg-clip-padding opacity-0 transition-opacity duration-150 ease-out hover:bg-foreground/50 motion-reduce:transition-none data-dragging:bg-foreground/50 data-visible:pointer-events-auto data-visible:opacity-100';

/** The scrollbars of the whole page. */
export function OverlayScrollbar() {
  const vertical = useRef<HTMLDivElement>(null);
  const horizontal = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!vertical.current || !horizontal.current) return;
    return installOverlayScrollbar(vertical.current, horizontal.current);
  }, []);
  return createPortal(
    <>
      <div ref={vertical} data-overlay-thumb="vertical" aria-hidden="true" className={THUMB} />
      <div ref={horizontal} data-overlay-thumb="horizontal" aria-hidden="true" className={THUMB} />
    </>,
    document.body,
  );
}
