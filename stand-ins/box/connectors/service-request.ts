import type { ConnectorConfig } from '../../../src/contract/connectors.ts';
import type { PersonalAccess } from '../../../src/contract/personal-access.ts';

/** What every request to an outside service begins with: its address and whatever opens it. */
export interface ServiceRequest {
  readonly url: URL;
  readonly headers: Headers;
}

export const requestWithToken = ({ url }: ConnectorConfig, token: string | null): ServiceRequest => ({
  url: new URL(url),
  headers: new Headers(token === null ? {} : { authorization: `Bearer ${token}` }),
});

/** The organisation's own key goes into the header that was named for it. */
export function requestWithSharedKey(config: ConnectorConfig, key: string | null): ServiceRequest {
  const [name] = config.headerNames ?? [];
  if (key === null || name === undefined) return requestWithToken(config, key);
  return { url: new URL(config.url), headers: new Headers({ [name]: asHeader(key) }) };
}

/** Each of the person's values goes where the administrator has said. */
export function requestWithValues(
  config: ConnectorConfig,
  { fields }: PersonalAccess,
  values: Readonly<Record<string, string>>,
): ServiceRequest {
  const given = fields.map(({ id, destination }) => ({ destination, value: values[id] ?? '' }));
  let address = config.url;
  for (const { destination, value } of given) {
    if (destination.kind === 'path')
      address = address.replaceAll(`{${destination.name}}`, () => encodeURIComponent(value));
  }
  const url = new URL(address);
  const headers = new Headers();
  const login = { user: '', password: '' };
  for (const { destination, value } of given) {
    if (destination.kind === 'query') url.searchParams.set(destination.name, value);
    if (destination.kind === 'header') headers.set(destination.name, asHeader(value));
    if (destination.kind === 'bearer') headers.set('authorization', `Bearer ${asHeader(value)}`);
    if (destination.kind === 'basic') {
      login[destination.part] = value;
      headers.set('authorization', `Basic ${Buffer.from(`${login.user}:${login.password}`).toString('base64')}`);
    }
  }
  return { url, headers };
}

/** A header carries bytes: text beyond Latin letters goes as UTF-8. */
const asHeader = (text: string) => Buffer.from(text).toString('latin1');
