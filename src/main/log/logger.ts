export type LogFields = Readonly<Record<string, unknown>>;

export interface Logger {
  info(message: string, fields?: LogFields): void;
  warn(message: string, fields?: LogFields): void;
  error(message: string, fields?: LogFields): void;
}

/** What a log may hold of a fault with a person's file: its message carries the path, made of their own words. */
export function faultKind(error: unknown): { readonly code: string | null; readonly name: string } {
  const { code = null, name = typeof error } = error instanceof Error ? (error as NodeJS.ErrnoException) : {};
  return { code, name };
}
