// Only this file imports the service's client, and it is imported only where there is a receiver.
import {
  defaultStackParser,
  getCurrentScope,
  linkedErrorsIntegration,
  makeNodeTransport,
  NodeClient,
  nativeNodeFetchIntegration,
  nodeContextIntegration,
  type SeverityLevel,
} from '@sentry/node';
import { type Scrubbed, scrubBreadcrumb, scrubEvent } from './scrub.ts';

const FLUSH_TIMEOUT_MS = 2_000;

export interface OutgoingEvent {
  readonly id: string;
  readonly level: SeverityLevel;
  readonly tags?: Readonly<Record<string, string>>;
  readonly extra?: Readonly<Record<string, unknown>>;
  /** Nobody caught it. */
  readonly unhandled?: boolean;
}

export interface SentEvent {
  readonly event_id?: string | undefined;
  readonly level?: SeverityLevel | undefined;
}

/** The service's client, set to send failures and nothing else. */
export interface ReportingClient {
  exception(error: unknown, event: OutgoingEvent): void;
  message(text: string, event: OutgoingEvent): void;
  setTag(name: string, value: string | undefined): void;
  setPerson(person: { readonly id: string; readonly email: string } | null): void;
  flush(): Promise<void>;
}

export interface ReportingClientOptions {
  readonly dsn: string;
  readonly environment: string;
  readonly release: string;
  secrets(): readonly string[];
  /** Told of each event as it goes out. */
  onEvent(sent: Scrubbed<SentEvent>): void;
}

export function openReportingClient(options: ReportingClientOptions): ReportingClient {
  const { dsn, environment, release, secrets, onEvent } = options;
  const scope = getCurrentScope();
  const client = new NodeClient({
    dsn,
    environment,
    release,
    sampleRate: 1,
    transport: makeNodeTransport,
    stackParser: defaultStackParser,
    includeServerName: false,
    enableRuntimeChannelInjection: false,
    dataCollection: { userInfo: false, cookies: false, httpHeaders: false, httpBodies: [], urlQueryParams: false },
    integrations: [
      linkedErrorsIntegration(),
      nodeContextIntegration({ cloudResource: false }),
      // The last requests before a failure; none of them gets a header for it.
      nativeNodeFetchIntegration({ breadcrumbs: true, spans: false, tracePropagation: false }),
    ],
    beforeBreadcrumb: (crumb) => scrubBreadcrumb(crumb, secrets()),
    beforeSend({ sdkProcessingMetadata, ...event }) {
      const scrubbed = scrubEvent(event, secrets());
      onEvent(scrubbed);
      // The client's own notes on the event, which it takes off before it sends.
      return { ...scrubbed.value, ...(sdkProcessingMetadata && { sdkProcessingMetadata }) };
    },
  });
  scope.setClient(client);
  client.init();

  const hintOf = ({ id, level, tags, extra, unhandled }: OutgoingEvent) => ({
    event_id: id,
    captureContext: { level, ...(tags && { tags }), ...(extra && { extra }) },
    ...(unhandled && { mechanism: { handled: false, type: 'generic' } }),
  });
  return {
    exception: (error, event) =>
      void client.captureException(error, { ...hintOf(event), originalException: error }, scope),
    message: (text, event) => void client.captureMessage(text, event.level, hintOf(event), scope),
    setTag: (name, value) => void scope.setTag(name, value),
    setPerson: (person) => void scope.setUser(person),
    flush: async () => void (await client.flush(FLUSH_TIMEOUT_MS)),
  };
}
