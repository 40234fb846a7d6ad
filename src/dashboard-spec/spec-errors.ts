/** Tells the author of a dashboard what to change, and where. */
export interface SpecError {
  readonly message: string;
  readonly block?: string;
  readonly slice?: string;
}

export const MAX_REPORTED_ERRORS = 30;

/** A place in a record as its author would write it: `blocks[2].value`. */
export const issuePath = (path: readonly PropertyKey[]) =>
  path.reduce<string>((told, key) => {
    if (typeof key === 'number') return `${told}[${key}]`;
    return told === '' ? String(key) : `${told}.${String(key)}`;
  }, '');
