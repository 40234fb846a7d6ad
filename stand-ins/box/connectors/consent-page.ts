/*
 * Lets a person grant access to an outside service on a page of the box itself. A request is
 * stored under the hash of a random secret, and the secret in the page's query leads back to the
 * person and connector. Showing the page changes nothing; posting its form uses up the request and
 * keeps a connection. Both look the request up afresh, so one that has expired or no longer fits
 * the connector ends on the same refusal page.
 */
import type { Reply, Routes } from '../../local-server.ts';
import { hashSecret, newSecret } from '../accounts/sessions.ts';
import type { BoxParts } from '../box-parts.ts';
import { escaped, htmlReply } from '../html-page.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { keepConnection } from './connections.ts';
import { connectorsOf } from './connector-catalogue.ts';
import { probeConnector } from './outside-services.ts';

/** Stands in for the page on which an outside service asks the person. */
export const CONSENT_PATH = '/outside-service/consent';
/**
 * Ten minutes, or 600,000 ms, counted from the moment the request is made.
 */
const CONSENT_LIFETIME_MS = 10 * 60 * 1000;

interface Asked {
  readonly connectorId: string;
  readonly personId: string;
}

/** Whoever has the secret may answer for the person, once. */
export function requestConsent(database: BoxDatabase, { connectorId, personId }: Asked) {
  const secret = newSecret();
  const expiresMs = Date.now() + CONSENT_LIFETIME_MS;
  // Clears out expired requests of everybody, so those never answered don't pile up.
  database.run('DELETE FROM consent_requests WHERE expires_ms < ?', Date.now());
  // Only the hash is stored; the secret itself exists just in the returned value. The values go by
  // position, with the person before the connector.
  database.run(
    'INSERT INTO consent_requests VALUES (?, ?, ?, ?)',
    hashSecret(secret),
    personId,
    connectorId,
    expiresMs,
  );
  return { secret, expiresMs };
}

export function consentRoutes(parts: BoxParts): Routes {
  const { database } = parts;

  // Gives the request together with its connector, or null if either no longer holds. It doesn't
  // use the request up, so the page can be reloaded.
  const askedBy = (query: URLSearchParams) => {
    const asked = database.first<Asked>(
      `SELECT connector_id AS connectorId, person_id AS personId FROM consent_requests
       WHERE secret_hash = ? AND expires_ms > ?`,
      hashSecret(query.get('request') ?? ''),
      Date.now(),
    );
    if (!asked) return null;
    // An administrator may have changed the way in since, or who may use it.
    const connector = connectorsOf(database, asked.personId).find(
      ({ id, details }) => id === asked.connectorId && details.authMode === 'per_user' && !details.personalAccess,
    );
    // Null also when the person no longer has the connector, or when it has become shared or asks
    // for personal fields.
    return connector ? { ...asked, connector } : null;
  };

  return {
    [`GET ${CONSENT_PATH}`]: ({ query }) => {
      const asked = askedBy(query);
      if (!asked) return strayPage();
      // The name is free text that goes into markup, so it has to be escaped.
      const name = escaped(asked.connector.name);
      // The form has no action, so the browser posts to the page's own address and the secret in
      // the query comes along.
      return htmlReply(
        200,
        "'self'",
        `Доступ к сервису «${name}»`,
        `<p>Обычно об этом спрашивает сам сервис, а здесь его заменяет эта страница. Пустить Orvanta к вашим данным в нём?</p>
<form method="post"><button autofocus>Разрешить</button></form>`,
      );
    },

    [`POST ${CONSENT_PATH}`]: ({ query }) => {
      // Checked again, because the request may have expired or been used since the page was shown.
      const asked = askedBy(query);
      if (!asked) return strayPage();
      const { connector, connectorId, personId } = asked;
      // Using up the request and keeping the connection belong together: neither should be stored
      // without the other.
      database.atomically(() => {
        database.run('DELETE FROM consent_requests WHERE secret_hash = ?', hashSecret(query.get('request') ?? ''));
        // No service issues a token here, so a fresh random one is kept as the person's
        // credentials.
        keepConnection(parts, { connectorId, personId, credentials: { accessToken: newSecret() } });
        probeConnector(parts, connector);
      });
      return htmlReply(
        200,
        "'none'",
        `«${escaped(connector.name)}» подключён`,
        '<p>Вкладку можно закрыть и вернуться в приложение.</p>',
      );
    },
  };
}

/**
 * Doesn't tell an unknown request from a used or expired one: in each case the person has to start
 * again from the app.
 */
const strayPage = (): Reply =>
  htmlReply(400, "'none'", 'Разрешить уже нечего', '<p>Вернитесь в приложение и начните подключение ещё раз.</p>');
