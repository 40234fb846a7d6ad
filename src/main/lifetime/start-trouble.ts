/*
 * Translates what went wrong at the start, or what closed the window, into a heading and advice
 * for the person. Both ways try the causes they know by class first, then the more general ones,
 * and end with a text that fits whatever is left. File faults are worded by one shared helper,
 * which adds the place where it is known.
 */
import { MissingBrowser, OLDEST_CHROMIUM, OldBrowser } from '../../platform/application/application.ts';
import { RunsElsewhere } from '../../platform/application/running-computer.ts';
import { SilentInstance } from '../../platform/application/single-instance-lock.ts';
import { messageOf } from '../../shared/message-of.ts';
import { ServerAddressError, serverAddressTrouble } from '../../shared/server-address.ts';
import { fileTrouble } from '../data-folder/file-trouble.ts';

export interface Trouble {
  readonly heading: string;
  /** With what there is to do. */
  readonly text: string;
}

/** A slow computer may still get there, a forbidden page won't. */
export const EMPTY_WINDOW: Trouble = {
  heading: 'Окно Orvanta пока пустое',
  text:
    'Если компьютер сейчас занят, подождите ещё немного. Если окно так и останется пустым, ему мешают правила ' +
    '(политики), которые ваша организация задала для браузера. Покажите это сообщение администратору: дело может быть в ' +
    'RemoteDebuggingAllowed, DeveloperToolsAvailability, DefaultJavaScriptSetting или URLBlocklist.',
};

/** What the person reads of a start that has failed, and what there is to do. */
export function startTrouble(error: unknown, dataFolder: string): Trouble {
  return { heading: 'Orvanta не может запуститься', text: whyNoStart(error, dataFolder) };
}

/**
 * Each known class has its own advice and returns at once. Whatever falls through is tried as a
 * file fault, and only then does the person see the raw message.
 */
function whyNoStart(error: unknown, dataFolder: string): string {
  if (error instanceof MissingBrowser) {
    return 'Нужен Chromium, Google Chrome или Microsoft Edge, а на этом компьютере их нет. Установите один из них, например из магазина приложений, и запустите Orvanta снова.';
  }
  if (error instanceof SilentInstance) {
    return 'Orvanta уже работает, но не отвечает. Если система просит пароль от связки ключей, введите его. Иначе подождите минуту, а если окно не появится, выйдите из системы, войдите снова и запустите Orvanta ещё раз.';
  }
  if (error instanceof RunsElsewhere) {
    return `Orvanta уже работает с этими же данными на компьютере «${error.computer}». Закройте её там и запустите здесь снова. Если тот компьютер выключен, подождите две минуты.`;
  }
  if (error instanceof ServerAddressError) {
    return `Администратор указал неверный адрес сервера (переменная ORVANTA_SERVER_URL): покажите ему это сообщение. ${serverAddressTrouble(error.reason)}`;
  }
  // The data folder stands in for the place when the error carries no path of its own.
  return (
    troubleWithFile(error, dataFolder) ??
    `Перезагрузите компьютер и запустите Orvanta снова. Если не поможет, покажите администратору, что случилось:\n${messageOf(error)}`
  );
}

/** By what Chromium writes down before it ends. */
const LAST_WORDS: readonly (readonly [said: RegExp, trouble: string])[] = [
  [
    /no usable sandbox|SUID sandbox helper|move to new namespace/i,
    'Система не даёт Chromium включить защиту, без которой он не работает. Установите пакет chromium-sandbox или попросите администратора разрешить для Chromium «user namespaces», и запустите Orvanta снова.',
  ],
  [
    /shared libraries|exec format|symbol lookup/i,
    'Chromium повреждён или установлен не полностью. Переустановите его и запустите Orvanta снова.',
  ],
];

/** What the person reads when no window lasts; `cause` as in `PageGone`. */
export function windowTrouble(cause: unknown): Trouble {
  return { heading: 'Окно Orvanta не открывается', text: whyNoWindow(cause) };
}

/**
 * An old browser is known by its class, so it is settled before any text is searched. Other causes
 * are matched by their message: one with "error while loading shared libraries: libnss3.so" fits
 * the second pattern and gives the advice to reinstall. Without a cause the last, general text
 * remains.
 */
function whyNoWindow(cause: unknown): string {
  if (cause instanceof OldBrowser) {
    return `Установленный браузер (${cause.product}) слишком старый: нужна версия ${OLDEST_CHROMIUM} или новее. Обновите его и запустите Orvanta снова.`;
  }
  // The first pattern that fits wins, so the order of the list matters for a message that fits
  // both.
  const known = LAST_WORDS.find(([said]) => said.test(messageOf(cause)));
  return (
    known?.[1] ??
    troubleWithFile(cause) ??
    'Chromium, в котором открывается окно Orvanta, сразу закрывается. Обновите или переустановите его, а если не поможет, перезагрузите компьютер и запустите Orvanta снова.'
  );
}

/** Not every fault tells where it was. */
function troubleWithFile(error: unknown, place = ''): string | undefined {
  const trouble = fileTrouble(error);
  // The error's own path goes before the caller's place: EACCES with the path /home/anna/pages
  // names that folder, whatever the place is.
  const path = trouble && ((error as NodeJS.ErrnoException).path ?? place);
  return path ? `${trouble} Это здесь: ${path}` : trouble;
}
