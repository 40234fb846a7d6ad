import { z } from 'zod';
import { personalConnectInputSchema } from '../../../src/contract/personal-access.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { ReadyReply, refuse } from '../checked-routes.ts';
import { keepConnection } from './connections.ts';
import { connectorsOf, openConnectors } from './connector-catalogue.ts';
import { CONSENT_PATH, consentRoutes, requestConsent } from './consent-page.ts';
import { judgeCredentials, outsideServiceAt, probeConnector } from './outside-services.ts';

const PATH = `/${WIRE_VERSION}/connectors/{id}/connection`;

/** How people connect themselves to an outside service: by signing in there, or with a key of theirs. */
export function connectionRoutes(parts: BoxParts): Routes {
  const { database, routes } = parts;

  const ownConnector = (personId: string, id: string | undefined) => {
    const connector = connectorsOf(database, personId).find((entry) => entry.id === id);
    if (!connector) return refuse(404, 'not_found');
    return connector.details.authMode === 'shared' ? refuse(409, 'not_per_user') : connector;
  };

  return {
    ...consentRoutes(parts),

    [`POST ${PATH}`]: routes.forPeople(
      { answer: z.object({ authorizeUrl: z.url(), expiresAt: z.iso.datetime() }) },
      ({ person, params, request }) => {
        const connector = ownConnector(person.id, params.id);
        if (connector instanceof ReadyReply) return connector;
        const { personalAccess, config, oauth } = connector.details;
        if (personalAccess) return refuse(409, 'static_access');
        const { signIn = 'none' } = outsideServiceAt(config.url) ?? {};
        if (signIn === 'none') return refuse(502, 'oauth_metadata_unavailable');
        if (signIn === 'for registered clients' && !oauth?.clientId) return refuse(409, 'oauth_not_configured');
        const { secret, expiresMs } = requestConsent(database, { connectorId: connector.id, personId: person.id });
        const scheme = 'encrypted' in request.socket ? 'https' : 'http';
        return {
          authorizeUrl: `${scheme}://${request.headers.host}${CONSENT_PATH}?request=${secret}`,
          expiresAt: new Date(expiresMs).toISOString(),
        };
      },
    ),

    [`PUT ${PATH}`]: routes.forPeople(
      { body: z.unknown(), answer: z.object({ warning: z.literal('limited_access').nullable() }) },
      ({ person, params, body }) => {
        const connector = ownConnector(person.id, params.id);
        if (connector instanceof ReadyReply) return connector;
        const { personalAccess, config } = connector.details;
        if (!personalAccess) return refuse(409, 'not_static');
        const input = personalConnectInputSchema.safeParse(body);
        if (!input.success) return refuse(400, 'invalid_values');
        const { values } = input.data;
        const asked = personalAccess.fields.map(({ id }) => id).sort();
        if (asked.join() !== Object.keys(values).sort().join()) return refuse(409, 'connector_changed');
        if (!outsideServiceAt(config.url)) return refuse(502, 'service_unavailable');
        const verdict = judgeCredentials(Object.values(values));
        if (verdict === 'key_rejected') return refuse(422, 'key_rejected');
        keepConnection(parts, { connectorId: connector.id, personId: person.id, credentials: values });
        probeConnector(parts, connector);
        return { warning: verdict === 'limited_access' ? verdict : null };
      },
    ),

    [`DELETE ${PATH}`]: routes.forPeople({ status: 204 }, ({ person, params }) => {
      const connector = openConnectors(database).find(params.id);
      if (!connector) return refuse(404, 'not_found');
      database.run('DELETE FROM connections WHERE connector_id = ? AND person_id = ?', connector.id, person.id);
      return undefined;
    }),
  };
}
