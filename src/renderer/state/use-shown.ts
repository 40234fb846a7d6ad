import { useEffect, useRef } from 'react';

/** Whether the component is still on the screen: for what it has waited for. */
export function useShown(): { readonly current: boolean } {
  const shown = useRef(false);
  useEffect(() => {
    shown.current = true;
    return () => {
      shown.current = false;
    };
  }, []);
  return shown;
}
