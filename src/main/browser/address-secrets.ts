import { percentDecoded } from '../../contract/percent-decoded.ts';

const MASK = 'REDACTED';
const MAX_LISTED_LENGTH = 2048;
const ADDRESS_CUT = '…[address cut]';

const SECRET_NAMES: ReadonlySet<string> = new Set([
  ...['auth', 'authcode', 'code', 'hmac', 'jwt', 'key', 'otp', 'pass', 'pw', 'pwd', 'sid', 'sig', 'state', 'ticket'],
]);
const SECRET_NAME_PART =
  /token|secret|passw|signature|session|sessid|credential|apikey|accesskey|privatekey|authorization|verifier|assertion/;
const ONE_TIME_WORDS: ReadonlySet<string> = new Set(['auth', 'login', 'signin', 'sso']);
const ONE_TIME_STEM = /reset|passw|magic|verif|confirm|activat|invit|recover|unsubscrib|token|hook/;

const QUERY_SEPARATORS = /([&;])/;
const FRAGMENT_SEPARATORS = /([&;#])/;
const SCHEME_AND_AUTHORITY = /^[a-z][a-z0-9+.-]*:(?:\/\/[^/?#]*)?/i;
const LOGIN = /\/\/.*@/s;

const WEB_TOKEN = /^eyJ[\w-]+\.[\w-]*/;
const TOKEN_TEXT = /^[\w.~+=-]+$/;
const TOKEN_SEPARATORS = /[._~+=-]/g;
const MIN_RANDOM_LENGTH = 20;
const MIN_RANDOM_CORE = 16;
const MIN_SWITCH_RATE = 0.3;

const HEX = '[\\da-f]';
const UUID = `${HEX}{8}-${HEX}{4}-${HEX}{4}-${HEX}{4}-${HEX}{12}`;
const RECORD_ID = new RegExp(`^(?:${UUID}|${HEX}{64}|${HEX}{40}|${HEX}{32})$`);
const RECORD_ID_LENGTHS = [36, 64, 40, 32];
const READABLE_SLUG = /^[\p{L}\d]+(?:-[\p{L}\d]+)*$/u;
const HEX_RUN = new RegExp(`${HEX}{16}|${UUID}`, 'i');

const MIN_TITLE_PIECE = 6;
const MAX_DEPTH = 20;

/** The address as others may read it: what looks like a secret in it is replaced. */
export function maskUrlSecrets(address: string): string {
  const [beforeFragment, fragment] = cutAt(address, '#');
  const [place, query] = cutAt(beforeFragment, '?');
  const authority = SCHEME_AND_AUTHORITY.exec(place)?.[0] ?? '';
  const path = maskPath(place.slice(authority.length), false);
  return [
    authority.replace(LOGIN, `//${MASK}@`),
    path.text,
    query === null ? '' : `?${maskPairs(query, QUERY_SEPARATORS, path.oneTime)}`,
    fragment === null ? '' : `#${maskFragment(fragment, path.oneTime)}`,
  ].join('');
}

/** As the person reads it: the name and password that a link may carry are for its site alone. */
export const withoutLogin = (address: string) =>
  address.replace(SCHEME_AND_AUTHORITY, (authority) => authority.replace(LOGIN, '//'));

/** As the model reads it. */
export function listedUrl(address: string): string {
  const masked = maskUrlSecrets(address);
  return masked.length > MAX_LISTED_LENGTH ? masked.slice(0, MAX_LISTED_LENGTH) + ADDRESS_CUT : masked;
}

/** What of an address may be kept: a page that only a secret leads to is cut back to its site. */
export function urlWithoutSecrets(address: string): string {
  if (!URL.canParse(address)) return address;
  const { origin, pathname, search } = new URL(address);
  if (origin === 'null') return address;
  const path = maskPath(pathname, false);
  if (path.text !== pathname) return `${origin}/`;
  const parts = search.slice(1).split(QUERY_SEPARATORS);
  let query = '';
  for (let index = 0; index < parts.length; index += 2) {
    const pair = parts[index] ?? '';
    if (pair === '' || maskPair(pair, path.oneTime) !== pair) continue;
    query += query === '' ? `?${pair}` : `${parts[index - 1]}${pair}`;
  }
  return `${origin}${pathname}${query}`;
}

/** Empty where the title repeats what the kept address leaves out. */
export function titleWithoutSecrets(title: string, address: string): string {
  const kept = urlWithoutSecrets(address);
  const removed = address
    .split(/[/?&;#=]/)
    .filter((piece) => piece.length >= MIN_TITLE_PIECE && !kept.includes(piece))
    .flatMap((piece) => [piece, percentDecoded(piece) ?? piece]);
  return removed.some((piece) => title.includes(piece)) ? '' : title;
}

function maskPath(path: string, oneTimeBefore: boolean): { readonly text: string; readonly oneTime: boolean } {
  let oneTime = oneTimeBefore;
  const segments = path.split('/').map((segment) => {
    const [head, matrix] = cutAt(segment, ';');
    const shown = isSecretValue(head, oneTime) ? MASK : head;
    const pairs = matrix === null ? '' : `;${maskPairs(matrix, /(;)/, oneTime)}`;
    oneTime ||= opensOneTimeLink(head);
    return shown + pairs;
  });
  return { text: segments.join('/'), oneTime };
}

function maskFragment(fragment: string, oneTime: boolean): string {
  const [place, query] = cutAt(fragment, '?');
  if (query === null && fragment.includes('=')) return maskPairs(fragment, FRAGMENT_SEPARATORS, oneTime);
  const path = maskPath(place, oneTime);
  return query === null ? path.text : `${path.text}?${maskPairs(query, FRAGMENT_SEPARATORS, path.oneTime)}`;
}

/** The separators are caught by the pattern, so that every other piece is one. */
function maskPairs(text: string, separators: RegExp, oneTime: boolean): string {
  return text
    .split(separators)
    .map((piece, index) => (index % 2 === 0 ? maskPair(piece, oneTime) : piece))
    .join('');
}

function maskPair(pair: string, oneTime: boolean): string {
  const [name, value] = cutAt(pair, '=');
  if (value === null) return isSecretParameter(pair, oneTime) ? MASK : pair;
  if (value === '') return pair;
  const isSecret = isSecretName(name) || isSecretParameter(value, oneTime || opensOneTimeLink(name));
  return isSecret ? `${name}=${MASK}` : pair;
}

function isSecretName(name: string): boolean {
  const bare = decoded(name)
    .toLowerCase()
    .replace(/[^a-z\d]/g, '');
  return SECRET_NAMES.has(bare) || SECRET_NAME_PART.test(bare);
}

function isSecretParameter(value: string, oneTime: boolean): boolean {
  if (isSecretValue(value, oneTime)) return true;
  const plain = percentDecoded(value) ?? value;
  if (plain !== value && isSecretValue(plain, oneTime)) return true;
  // An address that is carried along may hold secrets of its own, and another address.
  const depth = plain.split(/[?#]/, MAX_DEPTH).length - 1;
  return depth === MAX_DEPTH - 1 || (depth > 0 && maskUrlSecrets(plain) !== plain);
}

function isSecretValue(text: string, oneTime: boolean): boolean {
  if (WEB_TOKEN.test(text) || (oneTime && HEX_RUN.test(text))) return true;
  return !isRecordId(text) && looksRandom(text);
}

/** An identifier by itself, or behind a readable name. */
function isRecordId(text: string): boolean {
  if (isPlainId(text)) return true;
  return RECORD_ID_LENGTHS.some((length) => {
    const slug = text.slice(0, -length - 1);
    if (slug === '' || text.at(-length - 1) !== '-' || !isPlainId(text.slice(-length))) return false;
    return READABLE_SLUG.test(slug) && !switchesOften(slug);
  });
}

const isPlainId = (text: string) =>
  RECORD_ID.test(text) || (text === text.toUpperCase() && RECORD_ID.test(text.toLowerCase()));

function looksRandom(text: string): boolean {
  if (text.length < MIN_RANDOM_LENGTH || !TOKEN_TEXT.test(text)) return false;
  return text.replace(TOKEN_SEPARATORS, '').length >= MIN_RANDOM_CORE && switchesOften(text);
}

/** Words keep to one kind of character for a while; what a machine has drawn doesn't. */
function switchesOften(text: string): boolean {
  const kinds = [...text.replace(TOKEN_SEPARATORS, '')].map(kindOf);
  if (kinds.length < 2) return true;
  const switches = kinds.filter((kind, index) => {
    const before = kinds[index - 1];
    return index > 0 && kind !== before && !(before === 'upper' && kind === 'lower');
  });
  return switches.length / (kinds.length - 1) >= MIN_SWITCH_RATE;
}

function kindOf(character: string): 'digit' | 'upper' | 'lower' {
  if (/\d/.test(character)) return 'digit';
  return /[A-Z]/.test(character) ? 'upper' : 'lower';
}

function opensOneTimeLink(text: string): boolean {
  return decoded(text)
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .toLowerCase()
    .split(/[^a-z]+/)
    .some((word) => ONE_TIME_WORDS.has(word) || ONE_TIME_STEM.test(word));
}

const decoded = (text: string) => percentDecoded(text.replaceAll('+', ' ')) ?? text;

function cutAt(text: string, separator: string): readonly [before: string, after: string | null] {
  const at = text.indexOf(separator);
  return at < 0 ? [text, null] : [text.slice(0, at), text.slice(at + 1)];
}
