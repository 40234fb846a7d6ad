import { expect, test } from 'vitest';
import { type ConnectorChanges, emptyConnectorDraft } from './connector-draft.ts';
import { draftProblems, draftReady } from './draft-problems.ts';

const COMPLETE = { ...emptyConnectorDraft(), name: 'CRM', slug: 'crm', url: 'http://crm.example/mcp' };
const OAUTH = { authMode: 'per_user', scheme: 'oauth' } as const;
const names = (count: number) => Array.from({ length: count }, (_, index) => `X-${index}`).join();

test.each<[ConnectorChanges, string | null]>([
  [{}, null],
  [{ name: ' ' }, 'Имя увидят сотрудники — без него строка безымянна'],
  [{ slug: ' ' }, 'Ярлык нужен: по нему называются инструменты коннектора'],
  [{ slug: 'a-b' }, 'Ярлык — латиница в нижнем регистре, цифры и подчёркивание, начиная с буквы, не длиннее 32'],
  [{ url: 'crm.example' }, 'Адрес должен быть полным: со схемой https:// и именем сервиса'],
  [{ url: 'ftp://crm.example' }, 'Адрес должен быть полным: со схемой https:// и именем сервиса'],
  [{ url: 'https://me:key@crm.example' }, 'Логин и пароль в адресе не принимаются — вынесите ключ в поле ключа'],
  [{ headerNames: ' A ,, B ' }, null],
  [{ headerNames: names(17) }, 'Заголовков не больше шестнадцати'],
  [
    { headerNames: names(17), secret: 'key' },
    'С ключом заголовок должен быть один — иначе неизвестно, в какой его подставлять',
  ],
  [{ headerNames: 'x'.repeat(129) }, 'Имя заголовка не длиннее 128 символов'],
  [{ timeoutMs: '1e3' }, null],
  [{ timeoutMs: '1.5' }, 'Срок ожидания — целое число миллисекунд'],
  [{ timeoutMs: '120001' }, 'Срок ожидания — не дольше двух минут'],
  [{ oauthTokenEndpoint: 'http://localhost/token' }, null],
  [
    { ...OAUTH, oauthTokenEndpoint: 'http://localhost/token' },
    'Вход идёт только по https — код и секрет клиента иначе уедут в открытую',
  ],
  [{ ...OAUTH, url: 'http://127.0.0.1:9/mcp', oauthTokenEndpoint: 'http://localhost/token' }, null],
  [
    { ...OAUTH, oauthAuthorizationEndpoint: 'https://crm.example/#in' },
    'Адрес без якоря: часть после # до сервиса всё равно не доедет',
  ],
])('of %j there is to say: %s', (change, words) => {
  const problems = draftProblems({ ...COMPLETE, ...change });
  const told = Object.values(problems).filter((problem) => typeof problem === 'string');
  expect(told).toEqual(words === null ? [] : [words]);
  expect(draftReady(problems)).toBe(words === null);
});

test('a key that the server keeps goes into one header, unless it is being taken away', () => {
  const draft = { ...COMPLETE, authMode: 'per_user' as const, headerNames: 'A, B' };
  expect(draftProblems(draft, true).headerNames).toMatch(/^С ключом/);
  expect(draftProblems({ ...draft, secretCleared: true }, true).headerNames).toBeNull();
});
