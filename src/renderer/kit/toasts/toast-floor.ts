import { createObservable } from '../../state/observable.ts';
import { useSelected } from '../../state/use-selected.ts';

const floor = createObservable({ height: 0 });

/** A ref for what stands at the window's lower end and must stay within reach: toasts come up above it. */
export function keepBelowToasts(element: HTMLElement | null): (() => void) | undefined {
  if (!element) return;
  const observer = new ResizeObserver(() => floor.set({ height: element.offsetHeight }));
  observer.observe(element);
  return () => {
    observer.disconnect();
    floor.set({ height: 0 });
  };
}

export function useToastFloor(): number {
  return useSelected(floor, (state) => state.height);
}
