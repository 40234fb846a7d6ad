import { connectorSlugSchema } from '../../../contract/connectors.ts';
import { schemeWarnings } from '../../wording/access-schemes.ts';
import { type ConnectorDraft, oauthOnScreen, splitHeaders } from './connector-draft.ts';

/** What keeps a connector from being saved, by the field that it is told under. */
interface DraftProblems {
  readonly name: string | null;
  readonly slug: string | null;
  readonly url: string | null;
  readonly headerNames: string | null;
  readonly timeoutMs: string | null;
  readonly oauthAuthorizationEndpoint: string | null;
  readonly oauthTokenEndpoint: string | null;
  readonly scheme: readonly string[];
}

export type ProblemField = Exclude<keyof DraftProblems, 'scheme'>;

const MAX_HEADERS = 16;
const MAX_HEADER_CHARS = 128;
const MAX_TIMEOUT_MS = 120_000;

const SLUG_WORDS = 'Ярлык — латиница в нижнем регистре, цифры и подчёркивание, начиная с буквы, не длиннее 32';
const FULL_ADDRESS = 'Адрес должен быть полным: со схемой https:// и именем сервиса';

/** `secretSaved`: the server keeps a key that all share. */
export function draftProblems(draft: ConnectorDraft, secretSaved = false): DraftProblems {
  const keyTyped = (draft.authMode === 'shared' || secretSaved) && draft.secret.trim() !== '';
  const withOAuth = oauthOnScreen(draft);
  return {
    name: draft.name.trim() === '' ? 'Имя увидят сотрудники — без него строка безымянна' : null,
    slug: slugProblem(draft.slug.trim()),
    url: urlProblem(draft.url),
    headerNames: headersProblem(splitHeaders(draft.headerNames), keyTyped || (secretSaved && !draft.secretCleared)),
    timeoutMs: timeoutProblem(draft.timeoutMs.trim()),
    oauthAuthorizationEndpoint: withOAuth ? endpointProblem(draft.oauthAuthorizationEndpoint, draft.url) : null,
    oauthTokenEndpoint: withOAuth ? endpointProblem(draft.oauthTokenEndpoint, draft.url) : null,
    scheme: draft.authMode === 'per_user' ? schemeWarnings(draft.scheme, draft.schemeFields, draft.url) : [],
  };
}

export const draftReady = ({ scheme, ...problems }: DraftProblems) =>
  scheme.length === 0 && Object.values(problems).every((problem) => problem === null);

function slugProblem(slug: string): string | null {
  if (slug === '') return 'Ярлык нужен: по нему называются инструменты коннектора';
  return connectorSlugSchema.safeParse(slug).success ? null : SLUG_WORDS;
}

function urlProblem(text: string): string | null {
  if (text.trim() === '') return 'Без адреса сервиса MCP коннектор не к чему подключать';
  const url = readAddress(text);
  if (url?.protocol !== 'https:' && url?.protocol !== 'http:') return FULL_ADDRESS;
  return hasCredentials(text) ? 'Логин и пароль в адресе не принимаются — вынесите ключ в поле ключа' : null;
}

export function hasCredentials(text: string): boolean {
  const url = readAddress(text);
  return url !== null && (url.username !== '' || url.password !== '');
}

function readAddress(text: string): URL | null {
  const address = text.trim();
  return URL.canParse(address) ? new URL(address) : null;
}

/** A key that all share goes into exactly one header. */
function headersProblem(names: readonly string[], keepsSecret: boolean): string | null {
  if (keepsSecret && names.length > 1) {
    return 'С ключом заголовок должен быть один — иначе неизвестно, в какой его подставлять';
  }
  if (names.length > MAX_HEADERS) return 'Заголовков не больше шестнадцати';
  return names.some((name) => name.length > MAX_HEADER_CHARS) ? 'Имя заголовка не длиннее 128 символов' : null;
}

function timeoutProblem(text: string): string | null {
  const timeoutMs = Number(text);
  if (text === '') return null;
  if (!Number.isInteger(timeoutMs) || timeoutMs <= 0) return 'Срок ожидания — целое число миллисекунд';
  return timeoutMs > MAX_TIMEOUT_MS ? 'Срок ожидания — не дольше двух минут' : null;
}

const LOOPBACK = new Set(['localhost', '127.0.0.1', '::1', '[::1]']);

function endpointProblem(text: string, serviceUrl: string): string | null {
  if (text.trim() === '') return null;
  const url = readAddress(text);
  if (url === null) return FULL_ADDRESS;
  const onThisMachine = [url, readAddress(serviceUrl)].every((each) => each !== null && LOOPBACK.has(each.hostname));
  if (url.protocol !== 'https:' && !onThisMachine) {
    return 'Вход идёт только по https — код и секрет клиента иначе уедут в открытую';
  }
  return url.hash === '' ? null : 'Адрес без якоря: часть после # до сервиса всё равно не доедет';
}
