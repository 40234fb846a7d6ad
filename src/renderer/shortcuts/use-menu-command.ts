/*
 * Runs a callback when its item of the application menu is chosen and no modal layer holds it
 * back; the effect event sees the latest `run` without subscribing again on each render.
 */
import { useEffect, useEffectEvent } from 'react';
import type { MenuCommand } from '../../shared/menu-commands.ts';
import { bridge } from '../bridge.ts';
import { modalOpen } from './modal-open.ts';
import type { BindingOptions } from './use-shortcut.ts';

/** Acts on an item of the application menu. */
export function useMenuCommand(
  command: MenuCommand,
  run: () => void,
  { enabled = true, over }: BindingOptions = {},
): void {
  const take = useEffectEvent((chosen: MenuCommand) => {
    if (chosen === command && !modalOpen(over)) run();
  });
  useEffect(() => {
    if (!enabled) return;
    return bridge().menu.onCommand((chosen) => take(chosen));
  }, [enabled]);
}
