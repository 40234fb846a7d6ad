/*
 * Takes a person through the OAuth sign-in of an outside service, with the MCP SDK doing the
 * protocol. `findSignIn` settles where to sign in, `beginSignIn` turns that into a page for the
 * browser and a `BegunSignIn` to keep, `finishSignIn` trades the returned code for a `SignedIn`,
 * and `renewSignIn` trades that for a newer one. Nothing is remembered here between the steps: the
 * place travels inside these values, so later steps ask neither for the metadata nor for a client
 * again.
 */
import {
  discoverOAuthServerInfo,
  exchangeAuthorization,
  refreshAuthorization,
  registerClient,
  startAuthorization,
} from '@modelcontextprotocol/sdk/client/auth.js';
import {
  InvalidClientError,
  InvalidGrantError,
  UnauthorizedClientError,
} from '@modelcontextprotocol/sdk/server/auth/errors.js';
import type { AuthorizationServerMetadata, OAuthTokens } from '@modelcontextprotocol/sdk/shared/auth.js';
import { checkResourceAllowed } from '@modelcontextprotocol/sdk/shared/auth-utils.js';
import { type Result, refusal, success } from '../../../src/shared/result.ts';
import type { Secrets } from '../storage/sealed-texts.ts';
import type { ConnectorDetails } from './connector-catalogue.ts';

/** Where people sign in to a service, and as what the box is known there. */
interface SignInPlace {
  readonly address: string;
  readonly metadata: AuthorizationServerMetadata;
  readonly resource: string | undefined;
  readonly scope: string | undefined;
}

/**
 * Codes and renewal tokens belong to the client they were issued to, so the client is kept with
 * the place.
 */
interface KnownPlace extends SignInPlace {
  readonly client: { readonly client_id: string; readonly client_secret?: string | undefined };
}

/** What waits for the person's answer in the browser. */
export interface BegunSignIn {
  /** Of the service: no other may get what the sign-in brings. */
  readonly url: string;
  readonly place: KnownPlace;
  /**
   * The page carries only a hash of it; the exchange has to show the verifier itself, or the code
   * is worth nothing.
   */
  readonly verifier: string;
  /**
   * It must be the same in the exchange as it was on the page.
   */
  readonly returnAddress: string;
}

/** What somebody has who signed in. */
export interface SignedIn {
  readonly accessToken: string;
  /**
   * Null when the service gave none: once the access token is refused or runs out, the person has
   * to sign in again.
   */
  readonly renewalToken: string | null;
  /**
   * A moment on the box's clock, not a duration. Null when the service didn't say; the token is
   * then used until it is refused.
   */
  readonly expiresMs: number | null;
  readonly place: KnownPlace;
}

type Unavailable = 'oauth_metadata_unavailable' | 'oauth_not_configured';

/** What the service tells of its sign-in, and the administrator in its place. */
export async function findSignIn(
  { config, oauth }: Pick<ConnectorDetails, 'config' | 'oauth'>,
  fetchFn: typeof fetch,
): Promise<Result<SignInPlace, Unavailable>> {
  // A failed discovery isn't the end, because the administrator may have entered both endpoints.
  const found = await discoverOAuthServerInfo(config.url, { fetchFn }).catch(() => null);
  const { authorizationEndpoint, tokenEndpoint, clientId } = oauth ?? {};
  const told = found?.authorizationServerMetadata;
  const address = found?.authorizationServerUrl ?? new URL('/', config.url).href;
  const authorization_endpoint = authorizationEndpoint ?? told?.authorization_endpoint;
  const token_endpoint = tokenEndpoint ?? told?.token_endpoint;
  if (!authorization_endpoint || !token_endpoint) return refusal('oauth_metadata_unavailable');
  // The order counts: what the service tells replaces the two defaults above it, and the endpoints
  // chosen before replace what it tells.
  const metadata = {
    issuer: address,
    response_types_supported: ['code'],
    ...told,
    authorization_endpoint,
    token_endpoint,
  } as AuthorizationServerMetadata;
  // Without a client id the box has to register itself, which needs an endpoint for that.
  if (!clientId && !metadata.registration_endpoint) return refusal('oauth_not_configured');
  const { resource, scopes_supported } = found?.resourceMetadata ?? {};
  // A service may speak for itself only.
  if (resource && !checkResourceAllowed({ requestedResource: config.url, configuredResource: resource })) {
    return refusal('oauth_metadata_unavailable');
  }
  return success({ address, metadata, resource, scope: oauth?.scope ?? scopes_supported?.join(' ') });
}

interface SignInRequest {
  readonly returnAddress: string;
  readonly state: string;
  /** Whom the service may expect. */
  readonly email: string;
}

/** Where the person's browser has to go. */
export async function beginSignIn(
  details: Pick<ConnectorDetails, 'config' | 'oauth'>,
  { returnAddress, state, email }: SignInRequest,
  { secrets, fetch }: { readonly secrets: Secrets; readonly fetch: typeof globalThis.fetch },
): Promise<Result<{ readonly page: URL; readonly begun: BegunSignIn }, Unavailable>> {
  const found = await findSignIn(details, fetch);
  if (!found.ok) return found;
  const { address, metadata, scope, resource } = found.value;
  const { clientId, clientSecret } = details.oauth ?? {};
  try {
    // A client id from the administrator is used as it is. Otherwise the box registers anew for
    // each sign-in, with just this return address and without a secret, so the verifier is what
    // ties the code to it.
    const client = clientId
      ? { client_id: clientId, client_secret: clientSecret ? secrets.unseal(clientSecret.sealed) : undefined }
      : await registerClient(address, {
          metadata,
          clientMetadata: {
            client_name: 'Orvanta',
            redirect_uris: [returnAddress],
            grant_types: ['authorization_code', 'refresh_token'],
            response_types: ['code'],
            token_endpoint_auth_method: 'none',
          },
          ...(scope && { scope }),
          fetchFn: fetch,
        });
    const { authorizationUrl: page, codeVerifier: verifier } = await startAuthorization(address, {
      metadata,
      clientInformation: client,
      redirectUrl: returnAddress,
      state,
      ...(scope && { scope }),
      ...(resource && { resource }),
    });
    // Added afterwards, as it is no part of what `startAuthorization` was given.
    page.searchParams.set('login_hint', email);
    const { client_id, client_secret } = client;
    return success({
      page,
      begun: {
        url: details.config.url,
        place: { ...found.value, client: { client_id, client_secret } },
        verifier,
        returnAddress,
      },
    });
  } catch {
    // A failed registration, a secret that can't be unsealed and metadata that the SDK can't work
    // with all end here.
    return refusal('oauth_metadata_unavailable');
  }
}

/**
 * Unlike its neighbours it throws when the exchange fails, so the caller has to catch.
 */
export async function finishSignIn(
  { place, verifier, returnAddress }: BegunSignIn,
  code: string,
  fetchFn: typeof fetch,
): Promise<SignedIn> {
  const tokens = await exchangeAuthorization(place.address, {
    ...asked(place, fetchFn),
    authorizationCode: code,
    codeVerifier: verifier,
    redirectUri: returnAddress,
  });
  return signedIn(place, tokens);
}

/** "unauthorized" is for good; "unreachable" may be otherwise the next time. */
export async function renewSignIn(
  { place, renewalToken }: SignedIn,
  fetchFn: typeof fetch,
): Promise<Result<SignedIn, 'unauthorized' | 'unreachable'>> {
  if (!renewalToken) return refusal('unauthorized');
  try {
    // If the answer brings no new renewal token, the SDK hands back the old one, so `signedIn`
    // doesn't lose it.
    const tokens = await refreshAuthorization(place.address, { ...asked(place, fetchFn), refreshToken: renewalToken });
    return success(signedIn(place, tokens));
  } catch (error) {
    // Only these three say that the token or the client itself is refused. `renew` in the service
    // access ends the connection on 'unauthorized', so a network failure must not be counted among
    // them.
    const isFinal = [InvalidGrantError, InvalidClientError, UnauthorizedClientError].some(
      (kind) => error instanceof kind,
    );
    return refusal(isFinal ? 'unauthorized' : 'unreachable');
  }
}

const asked = ({ metadata, client, resource }: KnownPlace, fetchFn: typeof fetch) => ({
  metadata,
  clientInformation: client,
  ...(resource && { resource }),
  fetchFn,
});

/**
 * With `expires_in` 3600 at the moment 1,000,000 the token ends at 4,600,000, and as it is renewed
 * ten seconds ahead, it is used until just before 4,590,000.
 */
const signedIn = (place: KnownPlace, { access_token, refresh_token, expires_in }: OAuthTokens): SignedIn => ({
  place,
  accessToken: access_token,
  renewalToken: refresh_token ?? null,
  expiresMs: expires_in === undefined ? null : Date.now() + expires_in * 1000,
});
