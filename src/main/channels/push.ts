import { IPC_CHANNELS, type Payload, type PushKey } from '../../bridge/channels.ts';
import type { Window } from '../../platform/window.ts';

/** Tells the interface page; dropped when there is no window. */
export type Push = <Key extends PushKey>(key: Key, payload: Payload<Key>) => void;

export function createPush(window: () => Window | null): Push {
  return (key, payload) => window()?.page.push(IPC_CHANNELS[key], payload);
}
