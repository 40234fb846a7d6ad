import type { PageForBrowser } from '../../loopback/send-page.ts';

/** What the system's browser shows when it comes back from the server's sign-in page. */
export const SIGN_IN_PAGES = {
  signedIn: {
    status: 200,
    heading: 'Вы вошли',
    text: 'Готово, можно вернуться в приложение. Эту вкладку можно закрыть.',
  },
  failed: {
    status: 400,
    heading: 'Не получилось войти',
    text: 'Вернитесь в приложение и попробуйте ещё раз.',
  },
  refused: {
    status: 400,
    heading: 'Вход закрыт',
    text: 'Сервер не разрешил вход в этот аккаунт. Вернитесь в приложение.',
  },
  handled: {
    status: 409,
    heading: 'Вход уже обработан',
    text: 'Можно вернуться в приложение. Эту вкладку можно закрыть.',
  },
  unknown: {
    status: 404,
    heading: 'Такой страницы нет',
    text: 'Вернитесь в приложение.',
  },
} as const satisfies Readonly<Record<string, PageForBrowser>>;
