/*
 * Lets a person connect to an outside service, either by signing in there or with values they
 * enter, and disconnect again. Starting a sign-in only answers with an address to visit, while
 * entered values are tried on the service first and then written to the connections table. Both
 * ways first find the connector through one shared lookup. Because asking the service takes time,
 * the entered values are stored only after that lookup has been repeated and the connector still
 * wants the same thing.
 */
import { z } from 'zod';
import { personalConnectInputSchema } from '../../../src/contract/personal-access.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { ReadyReply, refuse } from '../checked-routes.ts';
import { keepConnection } from './connections.ts';
import { keyVerdict, wayIn } from './connector-administration.ts';
import { connectorsOf, openConnectors } from './connector-catalogue.ts';
import { noteProbe } from './probe-connector.ts';
import { requestWithValues } from './service-request.ts';
import { listTools } from './service-session.ts';
import { beginSignIn } from './service-sign-in.ts';
import { expectSignIn, SIGNED_IN_PATH, signedInRoutes } from './signed-in-page.ts';

const PATH = `/${WIRE_VERSION}/connectors/{id}/connection`;

/** How people connect themselves to an outside service: by signing in there, or with a key of theirs. */
export function connectionRoutes(parts: BoxParts): Routes {
  const { database, routes, secrets, services } = parts;

  // Gives back either the connector or a finished refusal, so callers must test for ReadyReply
  // before reading details. A connector outside the person's list gets the same 404 as one that
  // doesn't exist.
  const ownConnector = (personId: string, id: string | undefined) => {
    const connector = connectorsOf(database, personId).find((entry) => entry.id === id);
    if (!connector) return refuse(404, 'not_found');
    return connector.details.authMode === 'shared' ? refuse(409, 'not_per_user') : connector;
  };

  return {
    ...signedInRoutes(parts),

    [`POST ${PATH}`]: routes.forPeople(
      { answer: z.object({ authorizeUrl: z.url(), expiresAt: z.iso.datetime() }) },
      async ({ person, params, request }) => {
        const connector = ownConnector(person.id, params.id);
        if (connector instanceof ReadyReply) return connector;
        if (connector.details.personalAccess) return refuse(409, 'static_access');
        const scheme = 'encrypted' in request.socket ? 'https' : 'http';
        // The state goes into the sign-in address, so it is needed before beginSignIn. keep runs
        // only once that has succeeded, and what it returns becomes the expiry time.
        const { state, keep } = expectSignIn(parts, { connectorId: connector.id, personId: person.id });
        const returnAddress = `${scheme}://${request.headers.host}${SIGNED_IN_PATH}`;
        const asked = { returnAddress, state, email: person.email };
        const signIn = await beginSignIn(connector.details, asked, { secrets, fetch: services.fetch });
        if (!signIn.ok) return refuse(signIn.reason === 'oauth_not_configured' ? 409 : 502, signIn.reason);
        const { page, begun } = signIn.value;
        return { authorizeUrl: page.href, expiresAt: new Date(keep(begun)).toISOString() };
      },
    ),

    [`PUT ${PATH}`]: routes.forPeople(
      { body: z.unknown(), answer: z.object({ warning: z.literal('limited_access').nullable() }) },
      async ({ person, params, body }) => {
        const connector = ownConnector(person.id, params.id);
        if (connector instanceof ReadyReply) return connector;
        const { personalAccess, config } = connector.details;
        if (!personalAccess) return refuse(409, 'not_static');
        const input = personalConnectInputSchema.safeParse(body);
        if (!input.success) return refuse(400, 'invalid_values');
        const { values } = input.data;
        const asked = personalAccess.fields.map(({ id }) => id).sort();
        // Both lists are sorted, so the order of entry doesn't matter: password and login match
        // login and password. A missing or surplus value means the form was filled in for other
        // fields.
        if (asked.join() !== Object.keys(values).sort().join()) return refuse(409, 'connector_changed');

        const answer = await services.ask(
          { config },
          () => requestWithValues(config, personalAccess, values),
          listTools,
        );
        // Null stands for success. A 'forbidden' answer gives limited_access, which passes both
        // checks below: the values are kept and the person gets a warning.
        const verdict = answer.ok ? null : keyVerdict(answer.reason);
        if (verdict === 'key_rejected') return refuse(422, verdict);
        if (verdict === 'service_unavailable') return refuse(502, verdict);
        // An administrator may have changed or withdrawn the connector during the wait. Without
        // this second look, values could be stored for an address or fields they were never tried
        // on.
        const now = ownConnector(person.id, connector.id);
        if (now instanceof ReadyReply) return now;
        if (wayIn(now.details) !== wayIn(connector.details)) return refuse(409, 'connector_changed');
        database.atomically(() => {
          keepConnection(parts, { connectorId: connector.id, personId: person.id }, values);
          const probe = { status: 'ok', error: null, checkedAt: new Date().toISOString() } as const;
          // With limited_access there is no tool list, so the connection is stored and the probe
          // stays as it was.
          if (answer.ok) noteProbe(parts, connector, { probe, tools: answer.value });
        });
        return { warning: verdict };
      },
    ),

    [`DELETE ${PATH}`]: routes.forPeople({ status: 204 }, ({ person, params }) => {
      // Looks in the whole catalogue, not the person's own list, so somebody who may no longer use
      // a connector can still remove their access. Having no connection also ends in 204.
      const connector = openConnectors(database).find(params.id);
      if (!connector) return refuse(404, 'not_found');
      database.run('DELETE FROM connections WHERE connector_id = ? AND person_id = ?', connector.id, person.id);
      return undefined;
    }),
  };
}
