import { ENGINE_BASIC_AUTH_USER } from '../engine/engine-names.ts';

const REDACTED = '[redacted]';

const PATTERNS: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  [/Bearer\s+\S+/gi, REDACTED],
  [/(authorization["']?\s*[:=]\s*["']?Basic\s+)[^\s"',;}]+/gi, `$1${REDACTED}`],
  [/\bBasic\s+[A-Za-z0-9+/]{20,}={0,2}/g, REDACTED],
  [/sk-[A-Za-z0-9_-]{8,}/g, REDACTED],
];

export interface Scrubbed<Value> {
  readonly value: Value;
  /** Something was taken out. */
  readonly hit: boolean;
}

interface ScrubOptions {
  /** Also takes out what looks like a credential that isn't known. */
  readonly patterns?: boolean;
}

/** Takes the secrets, and whatever looks like a credential, out of a text. */
export function scrubString(
  text: string,
  secrets: readonly string[],
  { patterns = true }: ScrubOptions = {},
): Scrubbed<string> {
  let value = text;
  // The longest first: a secret that begins with another one would leave its end behind.
  for (const secret of secrets.filter(Boolean).toSorted((one, other) => other.length - one.length)) {
    value = value.replaceAll(secret, REDACTED);
  }
  if (patterns) for (const [pattern, replacement] of PATTERNS) value = value.replace(pattern, replacement);
  return { value, hit: value !== text };
}

/** The same for all texts inside a value, keys included. */
export function scrubDeep<Value>(value: Value, secrets: readonly string[], options?: ScrubOptions): Scrubbed<Value> {
  let hit = false;
  const within = new Set<object>();
  const clean = (text: string) => {
    const scrubbed = scrubString(text, secrets, options);
    hit ||= scrubbed.hit;
    return scrubbed.value;
  };
  const walk = (part: unknown): unknown => {
    if (typeof part === 'string') return clean(part);
    if (typeof part !== 'object' || part === null) return part;
    if (within.has(part)) return '[circular]';
    within.add(part);
    const copy = copyOf(part);
    within.delete(part);
    return copy;
  };
  const copyOf = (part: object): unknown => {
    if (Array.isArray(part)) return part.map(walk);
    if (part instanceof Error) return walk({ ...part, name: part.name, message: part.message, stack: part.stack });
    if ('toJSON' in part && typeof part.toJSON === 'function') return walk(part.toJSON());
    return Object.fromEntries(Object.entries(part).map(([key, entry]) => [clean(key), walk(entry)]));
  };
  return { value: walk(value) as Value, hit };
}

interface EventFields {
  readonly user?: unknown;
  readonly tags?: Readonly<Record<string, unknown>>;
}

/** The person's own name and address may look like anything: only known secrets are taken out of them. */
export function scrubEvent<Event extends EventFields>(event: Event, secrets: readonly string[]): Scrubbed<Event> {
  const { user, ...rest } = event;
  const scrubbed = scrubDeep(rest, secrets);
  const person = scrubDeep(user, secrets, { patterns: false });
  const hit = scrubbed.hit || person.hit;
  const value = {
    ...scrubbed.value,
    ...(user !== undefined && { user: person.value }),
    ...(hit && { tags: { ...scrubbed.value.tags, log_scrub_leak: 'true' } }),
  };
  return { value: value as unknown as Event, hit };
}

const CRUMB_FIELDS = ['type', 'category', 'level', 'timestamp'];
const CRUMB_DATA_FIELDS = ['url', 'method', 'route', 'status_code', 'status', 'duration'];

/** Keeps of a breadcrumb what says where the program was, and nothing of what passed through it. */
export function scrubBreadcrumb<Crumb extends { readonly data?: Readonly<Record<string, unknown>> }>(
  crumb: Crumb,
  secrets: readonly string[],
): Crumb {
  const kept = pick(crumb, CRUMB_FIELDS);
  const data = crumb.data && pick(crumb.data, CRUMB_DATA_FIELDS);
  return scrubDeep({ ...kept, ...(data && { data }) }, secrets).value as Crumb;
}

function pick(record: object, names: readonly string[]): Record<string, unknown> {
  return Object.fromEntries(Object.entries(record).filter(([name]) => names.includes(name)));
}

interface SecretSources {
  sessionToken(): string | null;
  enginePassword(): string | null;
}

/** What must not be in any log line, event or report that leaves the machine, in each form in which it is written. */
export function telemetrySecrets({ sessionToken, enginePassword }: SecretSources): string[] {
  const password = enginePassword();
  const forms = password ? [password, base64(`${ENGINE_BASIC_AUTH_USER}:${password}`), base64(password)] : [];
  return [sessionToken() ?? '', ...forms].filter(Boolean);
}

/** A report or event can go out after its session has ended: what was secret once stays so. */
export function rememberSecrets(current: () => readonly string[]): () => readonly string[] {
  const known = new Set<string>();
  return () => {
    for (const secret of current()) known.add(secret);
    return [...known];
  };
}

function base64(text: string): string {
  return Buffer.from(text).toString('base64');
}
