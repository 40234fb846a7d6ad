/*
 * Tells a listener whether the desktop prefers dark colours, at the start and after each change
 * that the settings portal signals. Where the portal can't be reached or asked, GNOME's own
 * setting is read once instead, and where that fails too, the answer is light.
 */
import type { Dispose } from '../../listeners.ts';
import { outputOf } from '../run-program.ts';
import type { SessionBus } from './session-bus.ts';
import type { BusValue, Variant } from './wire-format.ts';

const SETTINGS = {
  destination: 'org.freedesktop.portal.Desktop',
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.Settings',
};
const APPEARANCE = 'org.freedesktop.appearance';
const COLOUR_SCHEME = 'color-scheme';
const PREFERS_DARK = 1;

const isVariant = (value: BusValue | undefined): value is Variant =>
  typeof value === 'object' && value !== null && 'signature' in value;

/** The portal wraps the number once or twice, by its version. */
const prefersDark = (value: BusValue | undefined): boolean =>
  isVariant(value) ? prefersDark(value.value) : value === PREFERS_DARK;

const gnomePrefersDark = async () => {
  const scheme = await outputOf('gsettings', ['get', 'org.gnome.desktop.interface', 'color-scheme']);
  return scheme.includes('prefer-dark');
};

export function watchColourScheme(connect: () => Promise<SessionBus>, listener: (dark: boolean) => void): Dispose {
  // Connecting and asking take time, so the caller may end the watch in between; `tell` then keeps
  // late answers from the listener.
  let ended = false;
  let stopListening: Dispose = () => {};
  const tell = (dark: boolean) => {
    if (!ended) listener(dark);
  };

  const watchPortal = async () => {
    const bus = await connect();
    if (ended) return;
    // Listening begins before the current value is read, so a change made meanwhile isn't missed.
    stopListening = bus.onSignal(SETTINGS, 'SettingChanged', ([namespace, key, value]) => {
      if (namespace === APPEARANCE && key === COLOUR_SCHEME) tell(prefersDark(value));
    });
    const [value] = await bus.call(SETTINGS, 'Read', 'ss', [APPEARANCE, COLOUR_SCHEME]);
    tell(prefersDark(value));
  };
  // The second `catch` also covers a failing `gsettings`, so the listener gets a first value in
  // that case as well.
  watchPortal()
    .catch(async () => tell(await gnomePrefersDark()))
    .catch(() => tell(false));

  return () => {
    ended = true;
    stopListening();
  };
}
