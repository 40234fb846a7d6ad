import { randomUUID } from 'node:crypto';
import type { BugReportKind } from '../../contract/bug-reports.ts';
import type { Dialogs } from '../../platform/dialogs/dialogs.ts';
import type { Logger } from '../log/logger.ts';
import type { TelemetrySettings } from '../settings/settings-store.ts';
import type { OutgoingEvent, ReportingClient, SentEvent } from './reporting-client.ts';
import { type Scrubbed, scrubString } from './scrub.ts';

export interface ReportEvent {
  readonly code: string;
  readonly kind: BugReportKind;
  readonly bundleUrl: string;
  readonly message?: string | undefined;
}

export interface IdentifiedPerson {
  readonly id: string;
  readonly email: string;
  readonly role: string | null;
}

/** The way to the error-reporting service: inert until the organisation names a receiver. */
export interface TelemetryGate {
  readonly active: boolean;
  /** The event's id, or null when nothing was sent. */
  captureFatal(error: unknown, context: Readonly<Record<string, unknown>>): string | null;
  captureReport(report: ReportEvent): string | null;
  captureError(message: string, context: Readonly<Record<string, unknown>>): void;
  identify(person: IdentifiedPerson | null): void;
  /** Settles when what was captured has gone out, or can't in a reasonable time. */
  flush(): Promise<void>;
  /** The organisation's server has named a receiver, or none. A running program starts to report only once. */
  refresh(settings: TelemetrySettings): void;
}

export interface TelemetryGateDeps {
  /** As they were at the last run; absent at the first. */
  readonly settings: TelemetrySettings | undefined;
  readonly version: string;
  readonly packaged: boolean;
  /** Asked with everything captured, so that it can remember what was secret then. */
  secrets(): readonly string[];
  readonly dialogs: Pick<Dialogs, 'message'>;
  readonly logger: Logger;
  /** Where faults that nobody caught are heard of. */
  readonly faults?: Pick<NodeJS.Process, 'on'>;
}

const REPORT_PREFIXES: Readonly<Record<BugReportKind, string>> = { problem: 'Отчёт', wish: 'Пожелание' };
/** A program that fails all the time must not fill the memory before it is known whether anybody listens. */
const MAX_HELD = 50;

type Action = (client: ReportingClient) => void;

export function createTelemetryGate(deps: TelemetryGateDeps): TelemetryGate {
  const { logger, secrets, faults = process } = deps;
  let client: Promise<ReportingClient | null> | null = null;
  /** What was captured before the first answer about a receiver; null once there is one. */
  let held: Action[] | null = deps.settings ? null : [];

  const act = (action: Action) => {
    secrets();
    if (client) {
      client
        .then((opened) => opened && action(opened))
        .catch((error: unknown) => logger.warn('telemetry: an event could not be captured', { error }));
    } else if (held && held.length < MAX_HELD) held.push(action);
  };

  const start = (settings: TelemetrySettings) => {
    const { packaged, version } = deps;
    client = import('./reporting-client.ts')
      .then(({ openReportingClient }) =>
        openReportingClient({
          dsn: settings.dsn,
          environment: packaged ? settings.environment : 'development',
          release: version,
          secrets,
          onEvent: (sent) => logEvent(sent, logger),
        }),
      )
      .catch((error: unknown) => {
        logger.error('telemetry: the reporting client could not be started', { error });
        return null;
      });
    act((opened) => opened.setTag('server_release', settings.release));
    const tellPerson = errorBox(deps.dialogs, secrets);
    faults.on('uncaughtException', (error) => {
      act((opened) => opened.exception(error, { id: newEventId(), level: 'fatal', unhandled: true }));
      tellPerson(error);
    });
    faults.on('unhandledRejection', (reason) =>
      act((opened) => opened.exception(reason, { id: newEventId(), level: 'error', unhandled: true })),
    );
  };

  /** The id is known before the event is on its way. */
  const capture = (send: (client: ReportingClient, id: string) => void): string | null => {
    const id = newEventId();
    act((opened) => send(opened, id));
    return client && id;
  };

  if (deps.settings && namesReceiver(deps.settings)) start(deps.settings);
  return {
    get active() {
      return client !== null;
    },
    captureFatal: (error, extra) => capture((opened, id) => opened.exception(error, { id, level: 'fatal', extra })),
    captureReport({ code, kind, bundleUrl, message }) {
      if (!client) return null;
      const event: Omit<OutgoingEvent, 'id'> = {
        level: 'info',
        tags: { report_code: code, bundle_url: bundleUrl, report_kind: kind },
        ...(message !== undefined && { extra: { message } }),
      };
      return capture((opened, id) => opened.message(`${REPORT_PREFIXES[kind]} ${code}`, { id, ...event }));
    },
    captureError(message, extra) {
      capture((opened, id) => opened.message(message, { id, level: 'error', extra }));
    },
    identify(person) {
      act((opened) => {
        opened.setPerson(person && { id: person.id, email: person.email });
        opened.setTag('role', person?.role ?? undefined);
      });
    },
    async flush() {
      await (await client)?.flush();
    },
    refresh(settings) {
      if (client) return act((opened) => opened.setTag('server_release', settings.release));
      const waiting = held ?? [];
      const first = held !== null;
      held = null;
      if (!first || !namesReceiver(settings)) return;
      start(settings);
      waiting.forEach(act);
    },
  };
}

function namesReceiver({ dsn, telemetryEnabled }: TelemetrySettings): boolean {
  return telemetryEnabled && dsn !== '';
}

function newEventId(): string {
  return randomUUID().replaceAll('-', '');
}

function logEvent({ value, hit }: Scrubbed<SentEvent>, logger: Logger): void {
  const { event_id, level = 'error' } = value;
  const write = level === 'info' ? logger.info : level === 'warning' ? logger.warn : logger.error;
  write('fatal event captured', { event_id, level });
  if (hit) logger.warn('telemetry: an outgoing event carried a value the log sink should have dropped', { event_id });
}

/** One box at a time: what fails once a second must not bury the person in windows. */
function errorBox(dialogs: Pick<Dialogs, 'message'>, secrets: () => readonly string[]): (error: Error) => void {
  let open = false;
  return (error) => {
    if (open) return;
    open = true;
    dialogs
      .message({
        kind: 'error',
        title: 'Orvanta',
        message: 'Orvanta столкнулся с ошибкой и не может продолжить',
        detail: scrubString(error?.stack ?? String(error), secrets()).value,
        buttons: ['Закрыть'],
      })
      .catch(() => {})
      .finally(() => {
        open = false;
      });
  };
}
