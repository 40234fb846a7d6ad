import type { IncomingMessage } from 'node:http';
import { CALENDAR } from './calendar.ts';
import { CRM } from './crm.ts';
import { DIRECTORY } from './directory.ts';
import type { PracticeService } from './practice-service.ts';
import { PROJECTS } from './projects.ts';

/** Names of this kind belong to nobody in the world outside. */
export const isPracticeHost = (host: string) => host.endsWith('.example');

/** Whoever calls by one of the names says so in this header, as a gateway does. */
export const CALLED_HOST_HEADER = 'x-forwarded-host';

const SERVICES: Readonly<Record<string, PracticeService>> = {
  'directory.example': DIRECTORY,
  'crm.example': CRM,
  'calendar.example': CALENDAR,
  'projects.example': PROJECTS,
};

export const serviceAt = (host: string): PracticeService | null =>
  Object.hasOwn(SERVICES, host) ? SERVICES[host]! : null;

export interface CalledService {
  readonly service: PracticeService;
  readonly host: string;
  /** What its addresses begin with for whoever has called. */
  readonly origin: string;
}

/** Without a name it is the one with the most to show. */
export function calledService({ headers }: Pick<IncomingMessage, 'headers'>): CalledService | null {
  const name = headers[CALLED_HOST_HEADER];
  const host = typeof name === 'string' ? name : 'projects.example';
  const service = serviceAt(host);
  return service && { service, host, origin: name ? `https://${host}` : `http://${headers.host}` };
}
