import { CALENDAR } from './services/calendar.ts';
import { CRM } from './services/crm.ts';
import { DIRECTORY } from './services/directory.ts';
import type { OutsideService } from './services/outside-service.ts';

/** What the example services say to a key. All others are rejected. */
const KEYS: Readonly<Record<string, 'ok' | 'limited_access'>> = {
  'demo-key': 'ok',
  'demo-read-only': 'limited_access',
};

/** No outside service can be reached from here: these few play them, by the host of their address. */
const SERVICES: Readonly<Record<string, OutsideService>> = {
  'directory.example': DIRECTORY,
  'crm.example': CRM,
  'calendar.example': CALENDAR,
};

export function outsideServiceAt(address: string): OutsideService | null {
  const { hostname } = new URL(address);
  return Object.hasOwn(SERVICES, hostname) ? SERVICES[hostname]! : null;
}

/** A login or a client's id may come with the key: one value that the service knows is enough. */
export function judgeCredentials(values: readonly string[]): 'ok' | 'limited_access' | 'key_rejected' {
  const verdicts = values.map((value) => (Object.hasOwn(KEYS, value) ? KEYS[value] : undefined));
  return verdicts.find((verdict) => verdict !== undefined) ?? 'key_rejected';
}
