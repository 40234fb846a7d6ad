import { ENGINE_BASIC_AUTH_USER } from '../engine/engine-names.ts';

export interface SecretSources {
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
