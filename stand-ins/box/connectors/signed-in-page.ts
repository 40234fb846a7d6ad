/*
 * Carries a person's sign-in at an outside service from its start to the connection that comes of
 * it. Before the browser leaves, a random state is made and what the answer will need is stored
 * under its hash. The browser brings the state back, which uses up the stored request. If the
 * connector still fits, the code is exchanged for access, the connection is kept and the connector
 * is tried.
 */
import type { Reply, Routes } from '../../local-server.ts';
import { hashSecret, newSecret } from '../accounts/sessions.ts';
import type { BoxParts } from '../box-parts.ts';
import { escaped, htmlReply } from '../html-page.ts';
import { type ConnectionPlace, keepConnection } from './connections.ts';
import { connectorsOf } from './connector-catalogue.ts';
import { noteProbe, tryConnector } from './probe-connector.ts';
import { type BegunSignIn, finishSignIn } from './service-sign-in.ts';

/** Where a service sends the person's browser once they have answered it. */
export const SIGNED_IN_PATH = '/connectors/signed-in';
/**
 * Ten minutes, or 600,000 ms, counted from the call of keep and not from the making of the state.
 */
const LIFETIME_MS = 10 * 60 * 1000;

interface ExpectedSignIn {
  readonly state: string;
  /** What the answer will need; gives when it comes too late. */
  keep(begun: BegunSignIn): number;
}

/** Whoever brings the state back answers for the person, once. */
export function expectSignIn(
  { database, secrets }: Pick<BoxParts, 'database' | 'secrets'>,
  { connectorId, personId }: ConnectionPlace,
): ExpectedSignIn {
  // The database gets only a hash of the state, so this value has to travel with the browser to be
  // of use.
  const state = newSecret();
  return {
    state,
    keep(begun) {
      const expiresMs = Date.now() + LIFETIME_MS;
      // Each new request clears away the expired ones of everybody; there is no other clean-up
      // here.
      database.run('DELETE FROM consent_requests WHERE expires_ms < ?', Date.now());
      database.run(
        'INSERT INTO consent_requests (secret_hash, person_id, connector_id, expires_ms, begun) VALUES (?, ?, ?, ?, ?)',
        hashSecret(state),
        personId,
        connectorId,
        expiresMs,
        secrets.seal(JSON.stringify(begun)),
      );
      return expiresMs;
    },
  };
}

export function signedInRoutes(parts: BoxParts): Routes {
  const { database, secrets, services } = parts;

  // Gives what was stored for a state and deletes it, so a second visit with the same state finds
  // nothing. An expired or unknown state gives nothing either.
  const redeem = (state: string) => {
    const asked = database.first<ConnectionPlace & { readonly begun: string }>(
      `SELECT connector_id AS connectorId, person_id AS personId, begun FROM consent_requests
       WHERE secret_hash = ? AND expires_ms > ?`,
      hashSecret(state),
      Date.now(),
    );
    // Deleted before anything is checked, so a refusal or a failed exchange also uses up the
    // state, and the person has to begin again.
    database.run('DELETE FROM consent_requests WHERE secret_hash = ?', hashSecret(state));
    return asked && { ...asked, begun: JSON.parse(secrets.unseal(asked.begun)) as BegunSignIn };
  };
  /** An administrator may have changed the way in since, or who may use it. */
  const connectorOf = ({ connectorId, personId, begun }: ConnectionPlace & { readonly begun: BegunSignIn }) =>
    connectorsOf(database, personId).find(
      ({ id, details: { authMode, personalAccess, config } }) =>
        id === connectorId && authMode === 'per_user' && !personalAccess && config.url === begun.url,
    );

  return {
    [`GET ${SIGNED_IN_PATH}`]: async ({ query }) => {
      const asked = redeem(query.get('state') ?? '');
      // A missing state is looked up as an empty text and ends here like an unknown one.
      if (!asked || !connectorOf(asked)) return strayPage();
      const code = query.get('code');
      // Without a code the service has given no permission, so nothing is exchanged or kept.
      if (code === null) {
        return page(200, 'Доступ не разрешён', 'Ничего не подключено. Если передумаете, начните в приложении ещё раз.');
      }
      // A failed exchange becomes null, so that the person gets a page and not an error.
      const access = await finishSignIn(asked.begun, code, services.fetch).catch(() => null);
      // Looked up again because the connector may have been changed or withdrawn during the
      // exchange. Access gained for the old settings must not be kept then.
      const connector = connectorOf(asked);
      if (!connector) return strayPage();
      const name = escaped(connector.name);
      if (!access)
        return page(502, `«${name}» не подключён`, 'Сервис не подтвердил вход. Начните в приложении ещё раз.');
      // Kept before the trial and whatever the trial reports: its outcome is noted for the
      // connector but doesn't change the page.
      keepConnection(parts, asked, access);
      noteProbe(parts, connector, await tryConnector(parts, connector, [asked.personId]));
      return page(200, `«${name}» подключён`, 'Вкладку можно закрыть и вернуться в приложение.');
    },
  };
}

/**
 * The text goes into the HTML as it stands, so it must be markup already or hold no special
 * characters.
 */
const page = (status: number, heading: string, text: string): Reply =>
  htmlReply(status, "'none'", heading, `<p>${text}</p>`);

const strayPage = () => page(400, 'Подключать уже нечего', 'Вернитесь в приложение и начните подключение ещё раз.');
