/*
 * Gives administrators the routes to list, add, change, move, probe and try out connectors. A
 * change is checked against the catalogue's rules, tried on the real service, checked again
 * because that takes time, and then written in one transaction with its effect on people's
 * connections. The text from wayIn decides that effect: if it differs before and after, stored
 * accesses no longer count as working. Secrets are sealed on the way in, and records leave through
 * recordOf, which tells only whether a secret is there and perhaps its end.
 */
import { z } from 'zod';
import { canonicalize } from '../../../src/contract/canonical-json.ts';
import { connectorAuthModes } from '../../../src/contract/connector-states.ts';
import {
  type ConnectorOAuthInput,
  connectorConfigSchema,
  connectorCreateSchema,
  connectorTransports,
  connectorUpdateSchema,
  personalAccessTrialSchema,
} from '../../../src/contract/connectors.ts';
import { countSchema } from '../../../src/contract/fields.ts';
import { personalAccessSchema } from '../../../src/contract/personal-access.ts';
import { scopeChangeSchema } from '../../../src/contract/scopes.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import { type Entry, recordScopeSchema } from '../access/catalogue.ts';
import { grantRoutes } from '../access/grant-routes.ts';
import { sharedPlaceFor } from '../access/managing.ts';
import type { BoxParts } from '../box-parts.ts';
import { ReadyReply, refuse, stated } from '../checked-routes.ts';
import { type ConnectorDetails, type ConnectorOAuth, type KeptSecret, openConnectors } from './connector-catalogue.ts';
import { connectedPeople, isSame, noteProbe, tryConnector } from './probe-connector.ts';
import { requestWithValues } from './service-request.ts';
import { listTools } from './service-session.ts';

const PATH = `/${WIRE_VERSION}/admin/connectors`;
/** A shorter text would be told almost whole by its end. */
const HINTED_SECRET_LENGTH = 12;

const storedSecretSchema = z.object({ present: z.boolean(), hint: z.string().nullable() });

const connectorRecordSchema = z.object({
  id: z.string(),
  name: z.string(),
  slug: z.string(),
  description: z.string().nullable(),
  transport: z.enum(connectorTransports),
  config: connectorConfigSchema,
  authMode: z.enum(connectorAuthModes),
  secret: storedSecretSchema,
  oauth: z
    .object({
      clientId: z.string().nullable(),
      clientSecret: storedSecretSchema,
      scope: z.string().nullable(),
      authorizationEndpoint: z.string().nullable(),
      tokenEndpoint: z.string().nullable(),
    })
    .nullable(),
  personalAccess: personalAccessSchema.nullable(),
  probe: z
    .object({ status: z.enum(['ok', 'failed', 'pending']), error: z.string().nullable(), checkedAt: z.string() })
    .nullable(),
  enabled: z.boolean(),
  scope: recordScopeSchema,
});

/**
 * The number of tools is null unless the result is ok, since a refused trial brings no list to
 * count.
 */
const trialResultSchema = z.object({
  result: z.enum(['ok', 'limited_access', 'key_rejected', 'service_unavailable']),
  tools: countSchema.nullable(),
});

/** The connectors of the organisation, as administrators keep them. */
export function connectorAdministration(parts: BoxParts): Routes {
  const { database, secrets, routes } = parts;
  const connectors = openConnectors(database);

  /** Null takes a stored secret away, and without a word it stays. */
  const kept = (given: string | null | undefined, stored: KeptSecret | null): KeptSecret | null => {
    if (given === undefined) return stored;
    if (given === null) return null;
    // The hint is the last four characters, given from twelve characters up: abcdefghijkl is told
    // by ijkl, while a text of eleven gets no hint.
    return { sealed: secrets.seal(given), hint: given.length < HINTED_SECRET_LENGTH ? null : given.slice(-4) };
  };

  // Works on two levels. Leaving out the whole object keeps what is stored and null removes it;
  // inside a given object the same holds for each setting, so sending only a new scope leaves the
  // client and its secret alone.
  const keptOAuth = (given: ConnectorOAuthInput | null | undefined, stored: ConnectorOAuth | null) => {
    if (given === undefined) return stored;
    if (given === null) return null;
    const next = (key: 'clientId' | 'scope' | 'authorizationEndpoint' | 'tokenEndpoint') =>
      given[key] === undefined ? (stored?.[key] ?? null) : given[key];
    const settings = {
      clientId: next('clientId'),
      clientSecret: kept(given.clientSecret, stored?.clientSecret ?? null),
      scope: next('scope'),
      authorizationEndpoint: next('authorizationEndpoint'),
      tokenEndpoint: next('tokenEndpoint'),
    };
    // Settings that are all null collapse to null, so clearing the last one is the same as having
    // no OAuth. refusalOf relies on this when it tests for a conflict with personal access.
    return Object.values(settings).some((value) => value !== null) ? settings : null;
  };

  /** Why the catalogue can't hold such a connector. */
  const refusalOf = (details: ConnectorDetails, id?: string): ReadyReply | null => {
    const { slug, transport, config, authMode, secret, oauth, personalAccess } = details;
    if (transport === 'stdio') return refuse(400, 'transport_not_supported');
    // On a change the connector's own id is passed so that it doesn't collide with its own slug.
    // On creation there is no id yet, and every connector is compared.
    if (connectors.all().some((other) => other.id !== id && other.details.slug === slug)) {
      return refuse(409, 'slug_taken');
    }
    // One secret can't be assigned to several header names. With one name or none there is nothing
    // to choose between.
    if (secret && (config.headerNames?.length ?? 0) > 1) return refuse(400, 'header_names_ambiguous');
    if (!personalAccess) return null;
    if (authMode === 'shared') return refuse(400, 'personal_access_needs_per_user');
    if (oauth) return refuse(400, 'personal_access_conflicts_with_oauth');
    // The fields that go into the path must match the labels in the address exactly, repeats
    // included. An address with path/{key}/mcp needs one path field named key; a second such
    // field, or none, is refused. Connectors without personal access have returned before this.
    const wanted = personalAccess.fields.flatMap(({ destination }) =>
      destination.kind === 'path' ? [destination.name] : [],
    );
    return wanted.sort().join() === labelsOf(config.url).sort().join() ? null : refuse(400, 'personal_access_invalid');
  };

  /** People whose own access works now and no longer would. */
  const affectedBy = (id: string, before: ConnectorDetails, after: ConnectorDetails) => {
    // With an unchanged way in nobody loses anything. Otherwise only active connections count, as
    // the others don't open the service now either. A count query yields a row even for no
    // matches, hence the assertion.
    if (wayIn(before) === wayIn(after)) return 0;
    return database.first<{ people: number }>(
      "SELECT count(*) AS people FROM connections WHERE connector_id = ? AND status = 'active'",
      id,
    )!.people;
  };

  return {
    ...grantRoutes(parts, 'connectors', routes.forAdministrators),

    [`GET ${PATH}`]: routes.forAdministrators(
      { answer: z.object({ connectors: z.array(connectorRecordSchema) }) },
      () => ({ connectors: connectors.all().map(recordOf) }),
    ),

    [`POST ${PATH}`]: routes.forAdministrators(
      { body: connectorCreateSchema, answer: connectorRecordSchema, status: 201 },
      async ({ person, body }) => {
        const { name, enabled = true, scope: named, secret, oauth, ...given } = body;
        const scope = sharedPlaceFor(database, person, named);
        if (scope instanceof ReadyReply) return scope;
        // Turns everything left out into null, since a new connector has no stored value to fall
        // back on. The probe starts as null and is filled in after the connector has been tried.
        const details: ConnectorDetails = {
          ...given,
          description: given.description ?? null,
          personalAccess: given.personalAccess ?? null,
          secret: kept(secret ?? null, null),
          oauth: keptOAuth(oauth ?? null, null),
          probe: null,
        };
        const refusal = refusalOf(details);
        if (refusal) return refusal;
        // Added before the service is asked, so a service that doesn't answer can't prevent the
        // creation. The list of people is empty because nobody can have connected to a connector
        // this new.
        const added = connectors.add({ name, enabled, scope, details }, person.id);
        const outcome = await tryConnector(parts, added, []);
        // It is there in any case, so whoever has changed it meanwhile is no reason to refuse.
        return recordOf(noteProbe(parts, added, outcome) ?? connectors.find(added.id) ?? added);
      },
    ),

    [`PATCH ${PATH}/{id}`]: routes.forAdministrators(
      { body: connectorUpdateSchema, answer: connectorRecordSchema },
      async ({ params, body }) => {
        const connector = connectors.find(params.id);
        if (!connector) return refuse(404, 'not_found');
        const { id, details: before } = connector;
        const { name = connector.name, enabled = connector.enabled, scope, secret, oauth, ...changes } = body;
        // Moving has its own route, where sharedPlaceFor decides whether this person may use the
        // target place. Accepting a scope here would go round that check.
        if (scope) return refuse(400, 'scope_move_is_separate');
        // Secret and OAuth are taken out of the plain changes because for them undefined and null
        // differ: the first keeps the stored value, the second clears it.
        const details: ConnectorDetails = {
          ...before,
          ...stated(changes),
          secret: kept(secret, before.secret),
          oauth: keptOAuth(oauth, before.oauth),
        };
        const refusal = refusalOf(details, id);
        if (refusal) return refusal;
        // Stored accesses are tried only if they still fit. After a new address or new fields they
        // were meant for something else, so nobody's access is passed on.
        const people = wayIn(before) === wayIn(details) ? connectedPeople(parts, id) : [];
        const outcome = await tryConnector(parts, { id, details }, people);
        // The connector was read before the wait, and details was built from that reading. If it
        // has been changed or removed since, writing now would undo the other change, so this one
        // is refused.
        const now = connectors.find(id);
        if (!now || !isSame(connector, now)) return refuse(409, 'conflict');
        // Somebody may have taken the name while the service was asked.
        const late = refusalOf(details, id);
        if (late) return late;
        // Connections, connector and probe change together, so no reader meets a new address with
        // accesses for the old one still active.
        return database.atomically(() => {
          // A shared connector has no use for personal accesses, so they are deleted. With a new
          // way in the rows stay but lose their active status, and heldAccess reads only active
          // ones: needs_update asks for new values, expired for a new sign-in.
          if (details.authMode === 'shared') database.run('DELETE FROM connections WHERE connector_id = ?', id);
          else if (wayIn(before) !== wayIn(details)) {
            const status = details.personalAccess ? 'needs_update' : 'expired';
            database.run('UPDATE connections SET status = ? WHERE connector_id = ?', status, id);
          }
          const changed = connectors.change(id, { name, enabled, details });
          // What a service at another address has named says nothing of this one.
          const isUnknown = details.authMode === 'shared' && details.config.url !== before.config.url;
          // A list that the service has just given wins. Without one, a shared connector at a new
          // address gets an empty list, and in all other cases null is passed on.
          const tools = outcome.tools ?? (isUnknown ? [] : null);
          return recordOf(noteProbe(parts, changed, { ...outcome, tools }) ?? changed);
        });
      },
    ),

    [`PUT ${PATH}/{id}/scope`]: routes.forAdministrators(
      { body: scopeChangeSchema, answer: connectorRecordSchema },
      ({ person, params, body }) => {
        const connector = connectors.find(params.id);
        if (!connector) return refuse(404, 'not_found');
        const scope = sharedPlaceFor(database, person, body.scope);
        if (scope instanceof ReadyReply) return scope;
        connectors.move(connector.id, scope);
        return recordOf({ ...connector, scope });
      },
    ),

    [`POST ${PATH}/{id}/probe`]: routes.forAdministrators({ answer: connectorRecordSchema }, async ({ params }) => {
      const connector = connectors.find(params.id);
      if (!connector) return refuse(404, 'not_found');
      // A connector that each person connects to separately can only be tried with somebody's
      // access, so the connected people are handed over.
      const outcome = await tryConnector(parts, connector, connectedPeople(parts, connector.id));
      const probed = noteProbe(parts, connector, outcome);
      return probed ? recordOf(probed) : refuse(409, 'conflict');
    }),

    [`POST ${PATH}/{id}/impact`]: routes.forAdministrators(
      {
        body: connectorUpdateSchema.pick({ config: true, authMode: true, personalAccess: true }),
        answer: z.object({ affected: countSchema }),
      },
      ({ params, body }) => {
        const connector = connectors.find(params.id);
        if (!connector) return refuse(404, 'not_found');
        const { id, details } = connector;
        // Writes nothing. It lays the proposed values over the stored details and counts who would
        // be cut off: a new caption gives 0, a new address with three active connections gives 3.
        return { affected: affectedBy(id, details, { ...details, ...stated(body) }) };
      },
    ),

    [`POST ${PATH}/personal-check`]: routes.forAdministrators(
      { body: personalAccessTrialSchema, answer: trialResultSchema },
      async ({ body: { config, personalAccess, values } }) => {
        // Every field needs a value of its own, but surplus values are let through here, unlike
        // when a person connects.
        if (!personalAccess.fields.every(({ id }) => Object.hasOwn(values, id))) return refuse(400, 'invalid_values');
        const answer = await parts.services.ask(
          { config },
          () => requestWithValues(config, personalAccess, values),
          listTools,
        );
        // Nothing is stored, neither the values nor the outcome. The answer carries only the
        // number of tools.
        return answer.ok
          ? { result: 'ok' as const, tools: answer.value.length }
          : { result: keyVerdict(answer.reason), tools: null };
      },
    ),
  };
}

/** What a refusal says of the key that was tried: one that the service knows may still not open everything. */
export function keyVerdict(reason: string): 'limited_access' | 'key_rejected' | 'service_unavailable' {
  // A timeout, an unreachable address or an http_500 all fall through to service_unavailable, so a
  // key is called rejected only when the service has said so.
  if (reason === 'forbidden') return 'limited_access';
  return reason === 'unauthorized' ? 'key_rejected' : 'service_unavailable';
}

function recordOf({ id, name, enabled, scope, details }: Entry<ConnectorDetails>) {
  // The secret and OAuth are split off so that spreading the rest can't carry sealed text into an
  // answer. Within OAuth the told client secret comes after the spread and so replaces the sealed
  // one.
  const { secret, oauth, ...shown } = details;
  return {
    id,
    name,
    enabled,
    scope,
    ...shown,
    secret: told(secret),
    oauth: oauth && { ...oauth, clientSecret: told(oauth.clientSecret) },
  };
}

/**
 * A secret too short for a hint still counts as present, with a null hint.
 */
const told = (secret: KeptSecret | null) => ({ present: secret !== null, hint: secret?.hint ?? null });

/** The places in an address that wait for a person's value. */
const labelsOf = (address: string) => Array.from(address.matchAll(/\{(\w+)\}/g), ([, label]) => label!);

/** What a person's stored access depends on: a new caption changes nothing, a new address or field does. */
export function wayIn({ authMode, config, personalAccess }: ConnectorDetails): string {
  // Only the id and destination of each field are taken over, so a new label or hint leaves the
  // text equal. Of the config only the address counts. Callers compare the results as plain
  // strings.
  const fields = personalAccess?.fields.map(({ id, destination }) => ({ id, destination })) ?? null;
  return canonicalize({ authMode, url: config.url, fields });
}
