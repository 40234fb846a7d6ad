export const MIN_PASSWORD = 12;

/** Why it can't be given to anybody, if it can't. It counts as it was typed. */
export const shortPassword = (password: string): string | null =>
  password.length < MIN_PASSWORD ? `Временный пароль — не короче ${MIN_PASSWORD} символов` : null;
