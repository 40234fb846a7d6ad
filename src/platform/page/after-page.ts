/**
 * Calls `act` for each event once the page has had its chance at it, also where a script of the page stops the event
 * on its way: whoever stops it, the listener added last at the same place still runs.
 */
export function afterPage<Type extends keyof WindowEventMap>(
  types: readonly Type[],
  concerns: (event: WindowEventMap[Type]) => boolean,
  act: (event: WindowEventMap[Type]) => void,
): void {
  const follow = (event: WindowEventMap[Type]) => {
    if (!concerns(event)) return;
    const end = new AbortController();
    const last = (passing: Event) => {
      if (passing !== event || !(event.cancelBubble || event.currentTarget === window)) return;
      end.abort();
      if (!event.defaultPrevented) act(event);
    };
    for (const place of event.composedPath()) place.addEventListener(event.type, last, { signal: end.signal });
  };
  for (const type of types) window.addEventListener(type, follow, { capture: true });
}
