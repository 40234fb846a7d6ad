import { ownEntry } from '../../../contract/json-object.ts';
import { connectWords } from '../connect-waits.ts';
import type { ConnectedState, KeyField } from '../connector-list.ts';
import { CONNECT_LABELS, REPLACE_KEY } from '../rows/connector-rows.ts';

/** What the person has typed in, by the fields' ids. */
export type KeyValues = Readonly<Record<string, string>>;

export interface KeyError {
  readonly words: string;
  /** The field that it is about. */
  readonly fieldId: string | null;
}

/** What the values are wanted for. */
export const keyDialogTitle = (state: ConnectedState) =>
  state === 'active' ? REPLACE_KEY : (CONNECT_LABELS[state] ?? 'Подключить');

const KEY_WORDS: Readonly<Record<string, string>> = {
  // biome-ignore-start lint/style/useNamingConvention: codes of the server
  key_rejected: 'Не принято. Проверьте, что скопировали целиком.',
  service_unavailable: 'Сервис не отвечает. Попробуйте позже.',
  connector_changed: 'Администратор только что изменил настройки. Закройте форму и откройте снова.',
  invalid_values: 'Значение не подходит: проверьте, что в нём нет лишних символов.',
  static_access: 'Этот коннектор подключается ключом, а не через браузер.',
  not_static: 'Этот коннектор больше не подключается ключом. Откройте список заново.',
  // biome-ignore-end lint/style/useNamingConvention: as above
};

export function keyFailure(code: string, fields: readonly KeyField[]): KeyError {
  const secret = fields.find((field) => field.secret) ?? fields[0];
  return {
    words: ownEntry(KEY_WORDS, code) ?? connectWords(code),
    fieldId: code === 'key_rejected' && secret ? secret.id : null,
  };
}

export function missingField(fields: readonly KeyField[], values: KeyValues): KeyError | null {
  const missing = fields.find(({ id }) => !values[id]?.trim());
  return missing ? { words: `Заполните поле «${missing.label}»`, fieldId: missing.id } : null;
}

/** Services hand out links that hold the value; null where this is none. */
export function fromLink({ linkParam }: KeyField, pasted: string): string | null {
  const link = pasted.trim();
  if (linkParam === undefined || !/^https?:\/\//i.test(link) || !URL.canParse(link)) return null;
  return new URL(link).searchParams.get(linkParam) || null;
}
