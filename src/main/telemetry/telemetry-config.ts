import { clientConfigSchema } from '../../contract/client-config.ts';
import type { Logger } from '../log/logger.ts';
import type { ServerSession } from '../server/connection/server-session.ts';
import type { SettingsStore, TelemetrySettings } from '../settings/settings-store.ts';
import type { TelemetryGate } from './telemetry-gate.ts';

type Connection = Pick<ServerSession, 'address' | 'request'>;

/** Asks the organisation's server where error reports go; null when it gives no usable answer. */
async function fetchTelemetryConfig(session: Connection, logger: Logger): Promise<TelemetrySettings | null> {
  const reply = await session.request('clientConfig');
  if (reply.outcome !== 'response' || reply.status !== 200) return null;
  const config = clientConfigSchema.safeParse(reply.body).data;
  if (!config) return null;
  const { dsn, telemetryEnabled, environment, release } = config;
  if (dsn !== '') {
    const receiver = URL.canParse(dsn) ? new URL(dsn) : null;
    if (receiver?.protocol !== 'https:') {
      logger.warn('Telemetry config names a receiver that is not an https URL; ignoring it');
      return null;
    }
    if (receiver.hostname !== new URL(session.address().origin).hostname) {
      logger.warn('Telemetry receiver is not hosted by the box', { receiver: receiver.host });
    }
  }
  return { dsn, telemetryEnabled, environment, release };
}

export interface TelemetryConfigDeps {
  session(): Connection | null;
  readonly settings: Pick<SettingsStore, 'update'>;
  readonly telemetry: Pick<TelemetryGate, 'refresh'>;
  readonly logger: Logger;
}

/** Keeps the server's answer for the next start, and tells the gate. Never fails. */
export async function refreshTelemetryConfig({ session, settings, telemetry, logger }: TelemetryConfigDeps) {
  try {
    const asked = session();
    const config = asked && (await fetchTelemetryConfig(asked, logger));
    // An address that was left meanwhile has nothing more to say.
    if (!config || session() !== asked) return;
    settings.update({ telemetry: config });
    telemetry.refresh(config);
  } catch (error) {
    logger.warn('Telemetry config could not be refreshed', { error });
  }
}
