import { release } from 'node:os';
import type { Application } from '../../platform/application/application.ts';
import type { EngineStatus } from '../../shared/engine-state.ts';
import type { ServerSession } from '../server/connection/server-link.ts';

export interface FactSources {
  readonly application: Pick<Application, 'version' | 'language'>;
  readonly engineVersion: string;
  session(): Pick<ServerSession, 'state'> | null;
  /** Of the seated account. */
  engine(): { readonly status: EngineStatus; readonly generation: number } | null;
  deviceId(): string | null;
}

/** What the program knows of itself at this moment; it needs neither a server nor an account. */
export function bugReportFacts({ application, engineVersion, session, engine, deviceId }: FactSources) {
  const connection = session()?.state();
  const { status = null, generation = null } = engine() ?? {};
  return {
    appVersion: application.version,
    engineVersion,
    platform: process.platform,
    arch: process.arch,
    osVersion: release(),
    locale: application.language,
    uptimeMs: Math.round(process.uptime() * 1000),
    rssBytes: process.memoryUsage.rss(),
    serverOrigin: connection?.serverOrigin ?? null,
    authenticated: connection?.authenticated ?? false,
    engineStatus: status,
    engineGeneration: generation,
    deviceId: deviceId(),
  };
}
