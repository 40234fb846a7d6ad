/*
 * Serves a sign-in page to the browser and turns a right email and password into a one-time code,
 * which the application then swaps for a session token. The GET shows the form; the POST to the
 * same address checks the credentials and redirects to a port on the loopback host with the code
 * and the state; the exchange route redeems that pair. Between redirect and exchange only the
 * sign_in_codes table remembers anything, and it holds the code as a hash. Port and state travel
 * in the query of both page requests, so no server memory is needed for them.
 */
import {
  DESKTOP_LOOPBACK_CALLBACK_PATH,
  DESKTOP_LOOPBACK_HOST,
  DESKTOP_SIGN_IN_EXCHANGE_PATH,
  desktopSignInExchangeRequestSchema,
  desktopSignInExchangeResponseSchema,
  desktopSignInStartSchema,
  SITE_SIGN_IN_PATH,
} from '../../../src/contract/sign-in.ts';
import type { Reply, Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { refuse } from '../checked-routes.ts';
import { escaped, htmlReply } from '../html-page.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import type { CredentialCheck } from './password.ts';
import { hashSecret, newSecret } from './sessions.ts';

/** How an application signs somebody in through the browser: the page, the way back, and the code for a session. */
export function loginRoutes({ database, sessions, routes, settings }: BoxParts, check: CredentialCheck): Routes {
  const codes = createSignInCodes(database);
  // Gives undefined both when browser sign-in is off and when the query doesn't fit the schema, so
  // either way the browser gets the stray page. The setting is read on each call, not once when
  // the routes are made.
  const startOf = (query: URLSearchParams) =>
    settings.browserSignIn ? desktopSignInStartSchema.safeParse(Object.fromEntries(query)).data : undefined;

  return {
    [`GET ${SITE_SIGN_IN_PATH}`]: ({ query }) => {
      const start = startOf(query);
      return start ? loginPage(start) : strayLoginPage();
    },

    [`POST ${SITE_SIGN_IN_PATH}`]: async ({ query, body }) => {
      const start = startOf(query);
      // The query is parsed anew, as nothing is remembered from the GET. A body that didn't arrive
      // as bytes can't be read as a form.
      if (!start || !Buffer.isBuffer(body)) return strayLoginPage();
      const { port, state } = start;
      const form = new URLSearchParams(body.toString());
      // A field left out counts as an empty string, so it passes through the same check and the
      // same counting of attempts as a wrong one.
      const email = form.get('email') ?? '';
      const checked = await check(email, form.get('password') ?? '');
      if (checked.outcome === 'wrong') {
        // The state needn't be handed to the page: the form has no action, so it posts back to its
        // own address with the query intact.
        return loginPage({ port, email, complaint: 'Неверная почта или пароль', status: 401 });
      }
      if (checked.outcome === 'too_many') {
        const complaint = 'Слишком много попыток входа — подождите и попробуйте снова';
        return loginPage({ port, email, complaint, status: 429 });
      }
      // Somebody who is blocked goes back, too: the application then hears why from the exchange.
      const answer = new URLSearchParams({ code: codes.issue(checked.personId, state), state });
      const location = `http://${DESKTOP_LOOPBACK_HOST}:${port}${DESKTOP_LOOPBACK_CALLBACK_PATH}?${answer}`;
      // A 303 makes the browser go on with a GET, so the posted password isn't sent along to the
      // application. The other headers keep the code out of caches and out of the Referer header.
      return { status: 303, headers: { location, 'cache-control': 'no-store', 'referrer-policy': 'no-referrer' } };
    },

    [`POST ${DESKTOP_SIGN_IN_EXCHANGE_PATH}`]: routes.forAnybody(
      { body: desktopSignInExchangeRequestSchema, answer: desktopSignInExchangeResponseSchema },
      ({ body }) => {
        // The code is used up here even if the person is refused below, so a blocked person needs
        // a new code for another try.
        const personId = codes.redeem(body.code, body.state);
        if (!personId) return refuse(400, 'invalid_code');
        const person = database.first<{ banned: number }>('SELECT banned FROM people WHERE id = ?', personId);
        // Somebody whose row has gone since the code was issued gives undefined, which is refused
        // just as a blocked person is.
        return person?.banned === 0 ? { token: sessions.begin(personId) } : refuse(403, 'sign_in_refused');
      },
    ),
  };
}

interface LoginForm {
  /** Where the application waits; the browser may be sent there and nowhere else. */
  readonly port: number;
  readonly email?: string;
  readonly complaint?: string;
  readonly status?: number;
}

function loginPage({ port, email = '', complaint = '', status = 200 }: LoginForm): Reply {
  // With the email already filled in after a failed try, the cursor starts in the password field;
  // otherwise in the email field.
  const [emailFocus, passwordFocus] = email ? ['', ' autofocus'] : [' autofocus', ''];
  return htmlReply(
    status,
    `'self' http://${DESKTOP_LOOPBACK_HOST}:${port}`,
    'Вход в Orvanta',
    `<p>После входа браузер вернёт вас в приложение.</p>
<form method="post">
<label>Почта <input name="email" type="email" required autocomplete="username" value="${escaped(email)}"${emailFocus}></label>
<label>Пароль <input name="password" type="password" required autocomplete="current-password" aria-describedby="complaint"${passwordFocus}></label>
<button>Войти</button>
<p role="alert" id="complaint">${complaint}</p>
</form>`,
  );
}

/** For an address that no application has made. */
const strayLoginPage = (): Reply =>
  htmlReply(400, "'none'", 'Войти отсюда не получится', '<p>Вернитесь в приложение и начните вход ещё раз.</p>');

const VALID_MS = 60_000;

/** What a browser carries from the sign-in page to the application that sent it there. */
interface SignInCodes {
  /** Holds for a minute, once, and only together with the state. */
  issue(personId: string, state: string): string;
  /** Whose code it was, or null. */
  redeem(code: string, state: string): string | null;
}

function createSignInCodes(database: BoxDatabase): SignInCodes {
  return {
    issue(personId, state) {
      const code = newSecret();
      // Only the hash is stored, so the code can't be read back from the table once it has been
      // returned.
      database.run(
        'INSERT INTO sign_in_codes VALUES (?, ?, ?, ?)',
        hashSecret(code),
        state,
        personId,
        Date.now() + VALID_MS,
      );
      return code;
    },
    redeem(code, state) {
      const found = database.first<{ person_id: string }>(
        'SELECT person_id FROM sign_in_codes WHERE code_hash = ? AND state = ? AND expires_ms > ?',
        hashSecret(code),
        state,
        Date.now(),
      );
      // Has to follow the lookup, or no code would ever be found. It runs whether or not the
      // lookup matched, so a right code with a wrong state is used up too, and anybody's expired
      // codes go with it. A code issued at 1,000 ms expires at 61,000: at 60,999 it is still
      // found, at 61,000 it is only deleted.
      database.run('DELETE FROM sign_in_codes WHERE code_hash = ? OR expires_ms <= ?', hashSecret(code), Date.now());
      return found?.person_id ?? null;
    },
  };
}
