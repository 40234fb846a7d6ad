/** The operation is given a text, whatever the page sends. */
export const withText =
  <Answer>(operation: (text: string) => Answer) =>
  (value: unknown): Answer =>
    operation(String(value));

/** An absent value is the empty text. */
export const textOrEmpty = (value: unknown): string => String(value ?? '');

export const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);
