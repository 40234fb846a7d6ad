import { execFileSync } from 'node:child_process';

/** As a tag such as "ru-RU". */
export function systemLanguage(): string {
  const known = process.platform === 'darwin' ? macLanguage() : null;
  const { language, region } = new Intl.Locale(known ?? Intl.DateTimeFormat().resolvedOptions().locale);
  return region ? `${language}-${region}` : language;
}

/** Programs started from the Dock have no language in their environment. */
function macLanguage(): string | null {
  try {
    const locale = execFileSync('defaults', ['read', '-g', 'AppleLocale'], { encoding: 'utf8' });
    return locale.trim().replace(/@.*/, '').replaceAll('_', '-');
  } catch {
    return null;
  }
}
