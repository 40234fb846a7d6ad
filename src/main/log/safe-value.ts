/** The same value in a form that JSON can write; a record or list that was met before in it becomes "[circular]". */
export function safeValue(value: unknown, met = new WeakSet<object>()): unknown {
  if (typeof value === 'bigint') return value.toString();
  if (typeof value === 'function') return `[function ${value.name || 'anonymous'}]`;
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? String(value) : value.toISOString();
  if (value instanceof Error) return { name: value.name, message: value.message, stack: value.stack };
  if (met.has(value)) return '[circular]';
  met.add(value);
  if (Array.isArray(value)) return value.map((item) => safeValue(item, met));
  const entries = Object.entries(value);
  if (entries.length === 0 && !isPlain(value)) return String(value);
  return Object.fromEntries(entries.map(([key, entry]) => [key, safeValue(entry, met)]));
}

function isPlain(value: object): boolean {
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}
