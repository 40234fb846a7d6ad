/*
 * Puts one changed setting into the Russian sentence that tells why a chat is stopped. The key is
 * tried against a table from top to bottom, and the function in the first fitting row builds the
 * text from the mismatch. A key that fits no row still gets a sentence, one that names the key and
 * its value.
 */
import type { ConfigMismatch } from '../../engine/configuration/config-mismatch.ts';

type Reason = (mismatch: ConfigMismatch) => string;

/** The first key that fits counts. */
const REASONS: readonly (readonly [key: RegExp, reason: Reason])[] = [
  [/^permission\./, ({ key, actual }) => `ассистент переписал собственные ограничения — ${key}: ${actual}`],
  [/^share$/, () => 'чат уводится в чужое облако'],
  [/^skills/, ({ actual }) => `в чат добавлены свои навыки — ${actual}`],
  [/^instructions$/, ({ actual }) => `в чат подложены свои указания — ${actual}`],
  [/^plugin$/, ({ actual }) => `в чат подложен свой код для ассистента — ${actual}`],
  [/^rules$/, ({ actual }) => `в чат подложен свой файл правил — ${actual}`],
  [/^mcp$/, ({ actual }) => `в чат подключены свои программы — ${actual}`],
  [/\.enabled$/, () => 'в этом чате у ассистента отняли его инструменты'],
  [/^mcp/, () => 'в чате подменён адрес, по которому ассистент берёт инструменты'],
  [/^experimental$/, ({ actual }) => `в чат добавлены свои перехватчики — ${actual}`],
  [/^command$/, ({ actual }) => `в чат добавлены свои команды — ${actual}`],
  [/^mode$/, ({ actual }) => `в чате заданы свои режимы работы — ${actual}`],
  [/^agent\./, () => 'в чате подменены указания или права ассистента'],
  [/^default_agent$/, ({ actual }) => `в чате ассистент подменён другим — ${actual}`],
  [/^(engine|config)$/, ({ actual }) => `проверить чат не удалось — ассистент ответил «${actual}»`],
];

/** Why nobody works in a folder that changes this. */
export function blockedReason(mismatch: ConfigMismatch): string {
  const { key, actual } = mismatch;
  // The empty array leaves `reason` undefined when no row fits. The order of rows decides:
  // `mcp.orvanta.enabled` fits both `\.enabled$` and `^mcp`, and gets the words about tools taken
  // away because that row stands first.
  const [, reason] = REASONS.find(([pattern]) => pattern.test(key)) ?? [];
  return reason ? reason(mismatch) : `изменено то, на что нельзя согласиться вслепую (${key}: ${actual})`;
}
