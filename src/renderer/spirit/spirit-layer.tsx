/*
 * Mounts an empty div and gives it to one AppSpirit for as long as the component lives; unmounting
 * ends its subscription and engine.
 */
import { useEffect, useRef } from 'react';
import { bridge } from '../page-bridge.ts';
import { AppSpirit } from './app-spirit.ts';

/** Where the agent's cursor is drawn over the window. */
export function SpiritLayer() {
  const layer = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!layer.current) return;
    const spirit = new AppSpirit(layer.current, bridge().spirit);
    return () => spirit.destroy();
  }, []);
  return <div ref={layer} aria-hidden="true" data-orvanta-spirit="" />;
}
