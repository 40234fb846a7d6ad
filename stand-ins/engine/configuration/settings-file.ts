import { readFileSync } from 'node:fs';
import { isJsonObject, type JsonObject } from '../../../src/contract/json-object.ts';
import { jsonObjectIn } from '../../../src/shared/json-object-in.ts';

const TEXT_OR_REMARK = /("(?:\\.|[^"\\])*")|\/\/.*|\/\*[\s\S]*?\*\//g;
const TEXT_OR_LAST_COMMA = /("(?:\\.|[^"\\])*")|,(?=\s*[}\]])/g;

/** A JSON record, which may hold remarks and a comma after the last member. */
export function readSettings(file: string): JsonObject {
  const text = readFileSync(file, 'utf8');
  const bare = [TEXT_OR_REMARK, TEXT_OR_LAST_COMMA].reduce(
    (left, dropped) => left.replace(dropped, (_, kept?: string) => kept ?? ''),
    text,
  );
  const settings = jsonObjectIn(bare);
  // Without the parser's own message: it quotes the text, which may hold secrets.
  if (!settings) throw new Error(`${file} holds no JSON record`);
  return settings;
}

/** `added` over `settings`: records are joined member by member, lists end to end, anything else is replaced. */
export function withSettings(settings: JsonObject, added: JsonObject): JsonObject {
  const joined = Object.entries(added).map(([name, value]) => {
    const before = Object.hasOwn(settings, name) ? settings[name] : undefined;
    if (isJsonObject(before) && isJsonObject(value)) return [name, withSettings(before, value)];
    if (Array.isArray(before) && Array.isArray(value)) return [name, [...before, ...value]];
    return [name, value];
  });
  return Object.fromEntries([...Object.entries(settings), ...joined]);
}
