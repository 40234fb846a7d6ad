/*
 * Gives applications their configuration and answers when they ask for a newer version. The
 * configuration is put together at each request from fixed values, the stored data policy and the
 * box's settings, while both feed addresses share one handler.
 */
import {
  CLIENT_VERSION_HEADER,
  clientConfigSchema,
  DESKTOP_UPDATE_FEED_PATH,
  versionParts,
} from '../../../src/contract/client-config.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Call, Reply, Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { CONVERTED_MIMES } from '../documents/convert-document.ts';
import { readDataPolicy } from './data-policy-routes.ts';

/**
 * Spread first, so a field of the same name in the data policy or in the settings replaces the one
 * here.
 */
const CLIENT_CONFIG = {
  dsn: '',
  telemetryEnabled: false,
  environment: 'practice',
  release: 'practice',
  acceptedDocumentMimes: CONVERTED_MIMES,
};

export function applicationRoutes({ database, settings, routes }: BoxParts): Routes {
  // Stands in the routes without a wrapper such as forPeople, so it reads and checks the header
  // itself.
  const updateFeed = ({ request }: Call): Reply => {
    // String turns a missing header into the text 'undefined', so versionParts gets a string
    // either way.
    if (!versionParts(String(request.headers[CLIENT_VERSION_HEADER]))) {
      return { status: 400, body: { error: 'invalid_request', message: `${CLIENT_VERSION_HEADER} names no version` } };
    }
    // A feed that is null or was never set is answered with 204 and no body.
    if (typeof settings.updateFeed !== 'string') return { status: 204 };
    return { status: 200, raw: settings.updateFeed, headers: { 'content-type': 'text/yaml' } };
  };

  return {
    [`GET /${WIRE_VERSION}/client-config`]: routes.forPeople({ answer: clientConfigSchema }, () =>
      clientConfigSchema.parse({ ...CLIENT_CONFIG, ...readDataPolicy(database), ...settings.clientConfig }),
    ),
    [`GET ${DESKTOP_UPDATE_FEED_PATH}/latest.yml`]: updateFeed,
    [`GET ${DESKTOP_UPDATE_FEED_PATH}/latest-mac.yml`]: updateFeed,
  };
}
