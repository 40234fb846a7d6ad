/*
 * Plays the authorization server for the practice services: it registers clients, asks the person
 * on a page, and trades the resulting code for an access and a renewal token. A request passes
 * from GET to POST /authorize, which leaves a short-lived code, and then to POST /token, which
 * redeems it and issues the pair; renewal enters at the same last step. Codes and tokens are filed
 * under the hash of their secret, so a lookup hashes what it is given. Each grant names the host
 * it was given for, and accountOf accepts a token for that host only.
 */
import { createHash } from 'node:crypto';
import { z } from 'zod';
import { hashSecret, newSecret } from '../box/accounts/sessions.ts';
import { escaped, htmlReply } from '../box/html-page.ts';
import type { Call, Reply, Routes } from '../local-server.ts';
import type { RecordsOf } from './practice-service.ts';
import { calledService, serviceAt } from './services.ts';

const CODE_LIFETIME_MS = 60_000;
const TOKEN_LIFETIME_MS = 10 * 60_000;
/** Registered by hand, for services that let nobody else in. */
const REGISTERED_CLIENT = 'orvanta';
/**
 * URL keeps the brackets around an IPv6 hostname, so the entry needs them too.
 */
const LOOPBACK_HOSTS = new Set(['127.0.0.1', 'localhost', '[::1]']);

const registrationSchema = z.object({ redirect_uris: z.array(z.url()).min(1) });

interface Grant {
  readonly account: string;
  readonly client: string;
  readonly host: string;
  /**
   * Milliseconds since 1970, compared with Date.now().
   */
  readonly expiresMs: number;
}

interface Code extends Grant {
  /**
   * The hash the application sent at the start; redeemCode compares it with the hash of the
   * verifier that arrives with the code.
   */
  readonly challenge: string;
  readonly redirectUri: string;
}

export interface SignInServer {
  readonly routes: Routes;
  /** Whose token it is, while it holds for the service of that name. */
  accountOf(token: string | undefined, host: string): string | null;
  /** Every token ends now; with `all`, nobody can renew theirs either. */
  endTokens(all?: boolean): void;
}

/** Whoever calls by name, a browser has to come to the address itself. */
type PageOrigin = () => Promise<string>;

/** Lets people sign in to a practice service, as OAuth has it: a page that asks them, then tokens that are renewed. */
export function createSignInServer(recordsOf: RecordsOf, pageOrigin: PageOrigin): SignInServer {
  const clients = recordsOf<{ redirectUris: string[] }>('clients of sign-in');
  const accessTokens = recordsOf<Grant>('access tokens');
  const renewalTokens = recordsOf<Grant>('renewal tokens');
  // Held in memory, unlike the records above: a restart drops codes that are not yet redeemed, and
  // the person has to begin again.
  const codes = new Map<string, Code>();

  const isKnown = (client: string, redirectUri: string) => {
    // A client that registered itself must repeat one of its redirect addresses character for
    // character.
    if (client !== REGISTERED_CLIENT) return clients.find(client)?.redirectUris.includes(redirectUri) ?? false;
    const { protocol = '', hostname = '' } = URL.canParse(redirectUri) ? new URL(redirectUri) : {};
    return /^https?:$/.test(protocol) && LOOPBACK_HOSTS.has(hostname);
  };

  /** What an application asks for in the person's browser, if it may. */
  const askedFor = ({ query }: Pick<Call, 'query'>) => {
    const asked = (name: string) => query.get(name) ?? '';
    const host = asked('service');
    const service = serviceAt(host);
    const redirectUri = asked('redirect_uri');
    const client = asked('client_id');
    // Only the code flow with an S256 challenge is served; a request that lacks either parameter
    // gets the stray page.
    const isWhole = asked('response_type') === 'code' && asked('code_challenge_method') === 'S256';
    if (!service || !isWhole || !isKnown(client, redirectUri)) return null;
    // The account is whatever login_hint says, and 'гость' when it is missing or empty.
    const account = asked('login_hint') || 'гость';
    return {
      host,
      name: service.name,
      redirectUri,
      client,
      account,
      challenge: asked('code_challenge'),
      state: query.get('state'),
    };
  };

  const issue = ({ account, client, host }: Grant): Reply => {
    const [token, renewal] = [newSecret(), newSecret()];
    const grant = { account, client, host, expiresMs: Date.now() + TOKEN_LIFETIME_MS };
    // Expired access tokens are cleared out here, whenever a new pair is issued, so they do not
    // pile up in the records.
    for (const { id, expiresMs } of accessTokens.all()) if (expiresMs < Date.now()) accessTokens.remove(id);
    accessTokens.save({ id: hashSecret(token), ...grant });
    // expiresMs has to follow the spread to replace the ten minutes of the access token. A renewal
    // token thus has no practical expiry: it ends by being used or through endTokens(true).
    renewalTokens.save({ id: hashSecret(renewal), ...grant, expiresMs: Number.MAX_SAFE_INTEGER });
    return {
      status: 200,
      headers: { 'cache-control': 'no-store' },
      body: {
        access_token: token,
        refresh_token: renewal,
        token_type: 'Bearer',
        expires_in: TOKEN_LIFETIME_MS / 1000,
      },
    };
  };

  const redeemCode = (form: URLSearchParams): Code | null => {
    const secret = hashSecret(form.get('code') ?? '');
    const code = codes.get(secret);
    // The code is deleted before it is checked, so one attempt spends it, even one with a wrong
    // verifier.
    codes.delete(secret);
    const challenge = createHash('sha256')
      .update(form.get('code_verifier') ?? '')
      .digest('base64url');
    // An unknown code gives undefined, which never equals the computed hash, so past this test the
    // code exists. The redirect address must also be the one the code was issued for.
    const fits = code?.challenge === challenge && code.redirectUri === form.get('redirect_uri');
    return fits && code.expiresMs > Date.now() ? code : null;
  };

  /** A renewal token serves once. */
  const redeemRenewal = (form: URLSearchParams): Grant | null => {
    const grant = renewalTokens.find(hashSecret(form.get('refresh_token') ?? ''));
    // remove tells whether the record was still there, so the grant is handed out only by the call
    // that removed it.
    return grant && renewalTokens.remove(grant.id) ? grant : null;
  };

  const protectedResource = (call: Call): Reply => {
    const called = calledService(call.request);
    if (!called || called.service.signIn === 'none') return NOT_FOUND;
    // The metadata names the address that was asked about: way 'bearer' gives /bearer/mcp, and no
    // way gives /mcp.
    const path = call.params.way ? `/${call.params.way}/mcp` : '/mcp';
    return { status: 200, body: { resource: called.origin + path, authorization_servers: [called.origin] } };
  };

  return {
    routes: {
      'GET /.well-known/oauth-protected-resource/{way}/mcp': protectedResource,
      'GET /.well-known/oauth-protected-resource/mcp': protectedResource,

      'GET /.well-known/oauth-authorization-server': async ({ request }) => {
        const called = calledService(request);
        if (!called || called.service.signIn === 'none') return NOT_FOUND;
        const { host, origin, service } = called;
        // A browser cannot reach the .example names, so the page lives at the server's real
        // address, and the service travels along as a parameter that askedFor reads back. The
        // other endpoints keep the origin the caller used.
        const page = new URL('/authorize', await pageOrigin());
        page.searchParams.set('service', host);
        return {
          status: 200,
          body: {
            issuer: origin,
            authorization_endpoint: page.href,
            token_endpoint: `${origin}/token`,
            ...(service.signIn === 'open' && { registration_endpoint: `${origin}/register` }),
            response_types_supported: ['code'],
            grant_types_supported: ['authorization_code', 'refresh_token'],
            code_challenge_methods_supported: ['S256'],
            token_endpoint_auth_methods_supported: ['none', 'client_secret_post', 'client_secret_basic'],
          },
        };
      },

      'POST /register': ({ body }) => {
        const wanted = registrationSchema.safeParse(body);
        if (!wanted.success) return { status: 400, body: { error: 'invalid_redirect_uri' } };
        const client = { id: newSecret(), redirectUris: wanted.data.redirect_uris };
        clients.save(client);
        return {
          status: 201,
          body: { client_id: client.id, redirect_uris: client.redirectUris, token_endpoint_auth_method: 'none' },
        };
      },

      'GET /authorize': (call) => {
        // The form has no action, so it posts to this same URL and its query reaches POST
        // /authorize unchanged.
        const asked = askedFor(call);
        if (!asked) return strayPage();
        return htmlReply(
          200,
          `'self' ${new URL(asked.redirectUri).origin}`,
          `Доступ к сервису «${escaped(asked.name)}»`,
          `<p>Orvanta просит доступ к вашим данным в этом сервисе. Вы вошли как ${escaped(asked.account)}.</p>
<form method="post">
<button name="answer" value="allow" autofocus>Разрешить</button>
<button name="answer" value="deny" class="quiet">Отказать</button>
</form>`,
        );
      },

      'POST /authorize': (call) => {
        // The POST is a request of its own, so its query is checked again rather than taken as
        // approved by the page.
        const asked = askedFor(call);
        if (!asked) return strayPage();
        const { redirectUri, state, name: _, ...granted } = asked;
        const back = new URL(redirectUri);
        // state goes back only if the application sent one; an empty one is still returned.
        if (state !== null) back.searchParams.set('state', state);
        // Any answer other than 'allow', or none, counts as a denial.
        if (new URLSearchParams(String(call.body ?? '')).get('answer') === 'allow') {
          const code = newSecret();
          const expiresMs = Date.now() + CODE_LIFETIME_MS;
          codes.set(hashSecret(code), { ...granted, redirectUri, expiresMs });
          back.searchParams.set('code', code);
        } else back.searchParams.set('error', 'access_denied');
        return { status: 303, headers: { location: back.href, 'cache-control': 'no-store' } };
      },

      'POST /token': ({ body }) => {
        const form = new URLSearchParams(String(body ?? ''));
        // Every grant type except refresh_token is treated as a code, and without a matching code
        // it ends in invalid_grant.
        const grant = form.get('grant_type') === 'refresh_token' ? redeemRenewal(form) : redeemCode(form);
        return grant ? issue(grant) : { status: 400, body: { error: 'invalid_grant' } };
      },
    },

    accountOf(token, host) {
      const grant = token === undefined ? null : accessTokens.find(hashSecret(token));
      // A token granted for projects.example gives null at calendar.example, just as an expired or
      // unknown one does.
      return grant && grant.host === host && grant.expiresMs > Date.now() ? grant.account : null;
    },
    endTokens(all = false) {
      // Renewal tokens survive this by default, so an application can fetch a new pair without
      // asking the person again.
      for (const { id } of accessTokens.all()) accessTokens.remove(id);
      if (all) for (const { id } of renewalTokens.all()) renewalTokens.remove(id);
    },
  };
}

const NOT_FOUND: Reply = { status: 404, body: { error: 'not_found' } };

/**
 * Shown instead of a redirect, because the redirect address itself may be what failed the check.
 */
const strayPage = (): Reply =>
  htmlReply(400, "'none'", 'Спрашивать не о чем', '<p>Вернитесь в приложение и начните подключение ещё раз.</p>');
