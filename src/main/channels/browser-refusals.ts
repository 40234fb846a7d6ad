/*
 * Turns an error of the browser into the sentence a person reads, once for opening a page and once
 * for signing out of sites. The class of the error is looked at first, then its `reason` picks a
 * sentence from a table, and any other error gets the general sentence of that action.
 */
import { BrowserUnavailable, TabLimitReached } from '../browser/browser-unavailable.ts';

type Sentences = Readonly<Record<BrowserUnavailable['reason'], string>>;

export const BROWSER_OPEN_FAILED = 'Не удалось открыть страницу. Попробуйте ещё раз.';
export const AGENT_SITE_NOT_SAVED = 'Не удалось запомнить решение о сайте. Ассистент спросит о нём снова.';
const SIGN_OUT_OF_SITES_FAILED = 'Не удалось выйти из сайтов. Попробуйте ещё раз.';
const TOO_MANY_TABS = 'В этом чате слишком много вкладок. Закройте ненужные и откройте страницу снова.';

/**
 * The key type demands a sentence for each reason. `no-window` has none of its own and repeats the
 * general one.
 */
const OPEN_UNAVAILABLE: Sentences = {
  offline: 'Нет связи с сервером Orvanta. Откройте страницу, когда связь вернётся.',
  'no-window': BROWSER_OPEN_FAILED,
  'signed-out': 'Войдите в Orvanta, чтобы открыть страницу.',
};

const SIGN_OUT_UNAVAILABLE: Sentences = {
  offline: 'Нет связи с сервером Orvanta. Выйти из сайтов получится, когда связь вернётся.',
  'no-window': SIGN_OUT_OF_SITES_FAILED,
  'signed-out': 'Войдите в Orvanta, чтобы выйти из сайтов.',
};

/** What the person reads when the browser could not show a page. */
export function browserRefusal(error: unknown): string {
  if (error instanceof TabLimitReached) return TOO_MANY_TABS;
  return error instanceof BrowserUnavailable ? OPEN_UNAVAILABLE[error.reason] : BROWSER_OPEN_FAILED;
}

export function signOutRefusal(error: unknown): string {
  return error instanceof BrowserUnavailable ? SIGN_OUT_UNAVAILABLE[error.reason] : SIGN_OUT_OF_SITES_FAILED;
}
