import { z } from 'zod';
import {
  CLIENT_VERSION_HEADER,
  clientConfigSchema,
  DESKTOP_UPDATE_FEED_PATH,
  versionParts,
} from '../../../src/contract/client-config.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Call, Reply, Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';

/** What the organisation has set for its applications; looked up at each request. */
export interface ApplicationSettings {
  clientConfig?: Partial<z.input<typeof clientConfigSchema>>;
  /** The update feed word for word; without it there is no newer version. */
  updateFeed?: string | null;
}

const CLIENT_CONFIG = { dsn: '', telemetryEnabled: false, environment: 'practice', release: 'practice' };

const modelsSchema = z.object({ models: z.array(z.object({ id: z.string(), name: z.string() })) });

const MODELS = [
  {
    id: 'practice',
    name: 'Пробная модель',
    description: 'Отвечает на этом компьютере по простым правилам',
    acceptsImage: false,
    acceptsPdf: false,
    capabilitiesVerifiedAt: null,
    contextWindow: 128_000,
    maxOutputTokens: 16_000,
  },
];

export function applicationRoutes({ settings, routes }: BoxParts): Routes {
  const updateFeed = ({ request }: Call): Reply => {
    if (!versionParts(String(request.headers[CLIENT_VERSION_HEADER]))) {
      return { status: 400, body: { error: 'invalid_request', message: `${CLIENT_VERSION_HEADER} names no version` } };
    }
    if (typeof settings.updateFeed !== 'string') return { status: 204 };
    return { status: 200, raw: settings.updateFeed, headers: { 'content-type': 'text/yaml' } };
  };

  return {
    [`GET /${WIRE_VERSION}/models`]: routes.forPeople({ answer: modelsSchema }, () => ({ models: MODELS })),
    [`GET /${WIRE_VERSION}/client-config`]: routes.forPeople({ answer: clientConfigSchema }, () =>
      clientConfigSchema.parse({ ...CLIENT_CONFIG, ...settings.clientConfig }),
    ),
    [`GET ${DESKTOP_UPDATE_FEED_PATH}/latest.yml`]: updateFeed,
    [`GET ${DESKTOP_UPDATE_FEED_PATH}/latest-mac.yml`]: updateFeed,
  };
}
