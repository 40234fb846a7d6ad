import { isAlias, isScalar, Lexer, LineCounter, type Node, Parser, parseDocument, visit } from 'yaml';

/** Mappings are read as maps, so that no key of theirs is anything but data. */
export type YamlReading = { ok: true; value: unknown } | { ok: false; code: string; line: number };

/** The reader takes up to ten microseconds a character; nothing that people write by hand is nearly as long. */
const MAX_YAML_CHARS = 65_536;
/** Nor does any of it nest so deep. The reader calls itself for each level, and where the stack ends, Node 20 may, too. */
const MAX_YAML_DEPTH = 100;

/** Reads YAML as strictly as the engine does. */
export function readYaml(text: string): YamlReading {
  const lines = new LineCounter();
  const problem = (code: string, offset = 0): YamlReading => {
    return { ok: false, code, line: Math.max(1, lines.linePos(offset).line) };
  };
  if (text.length > MAX_YAML_CHARS) return problem('TOO_LONG');
  try {
    if (isTooDeep(text)) return problem('TOO_DEEP');
    const document = parseDocument(text, {
      schema: 'core',
      customTags: ['timestamp'],
      lineCounter: lines,
      // The time of the reader's own messages and search for repeated keys grows with the square of the text.
      prettyErrors: false,
      uniqueKeys: false,
    });
    const [error] = document.errors;
    const repeated = findRepeatedKey(document.contents);
    if (repeated !== null && !(error && error.pos[0] < repeated)) return problem('DUPLICATE_KEY', repeated);
    const defect = error ?? document.warnings[0];
    if (defect) return problem(defect.code, defect.pos[0]);
    const anchored = findAnchorOrAlias(document.contents);
    if (anchored !== null) return problem('ALIAS', anchored);
    return { ok: true, value: document.toJS({ mapAsMap: true, maxAliasCount: 0 }) };
  } catch {
    return problem('UNREADABLE');
  }
}

function isTooDeep(text: string): boolean {
  const parser = new Parser();
  for (const lexeme of new Lexer().lex(text)) {
    Array.from(parser.next(lexeme));
    if (parser.stack.length > MAX_YAML_DEPTH) return true;
  }
  return false;
}

function findRepeatedKey(contents: Node | null): number | null {
  let found: number | null = null;
  const keys = new Map<unknown, Set<unknown>>();
  visit(contents, {
    Pair(_, { key }, path) {
      if (!isScalar(key)) return undefined;
      const map = path.at(-1);
      const siblings = keys.get(map) ?? new Set();
      keys.set(map, siblings);
      if (!siblings.has(key.value)) {
        siblings.add(key.value);
        return undefined;
      }
      found = key.range?.[0] ?? 0;
      return visit.BREAK;
    },
  });
  return found;
}

function findAnchorOrAlias(contents: Node | null): number | null {
  let found: number | null = null;
  visit(contents, {
    Node(_, node) {
      if (!isAlias(node) && node.anchor === undefined) return undefined;
      found = node.range?.[0] ?? 0;
      return visit.BREAK;
    },
  });
  return found;
}
