/*
 * Finds the CodeMirror grammar for the language named on a code block. A table pairs names, parted
 * by spaces, with a function that imports the mode. When the module loads, the table is turned
 * into a map from single names to Later records, and grammarOf looks a name up there. The grammar
 * itself arrives asynchronously through that record, so a caller has to manage without colours
 * until then.
 */
import type { StreamParser } from '@codemirror/streamparser';
import { createLater, type Later } from '../../state/later.ts';

/** A grammar under the names that code calls it by. */
const GRAMMARS: readonly (readonly [names: string, load: () => Promise<StreamParser<unknown>>])[] = [
  ['python py', async () => (await import('@codemirror/legacy-modes/mode/python')).python],
  ['javascript js jsx mjs cjs', async () => (await import('@codemirror/legacy-modes/mode/javascript')).javascript],
  ['typescript ts tsx', async () => (await import('@codemirror/legacy-modes/mode/javascript')).typescript],
  ['json jsonc json5', async () => (await import('@codemirror/legacy-modes/mode/javascript')).json],
  ['sql sqlite', async () => (await import('@codemirror/legacy-modes/mode/sql')).standardSQL],
  ['postgresql postgres pgsql', async () => (await import('@codemirror/legacy-modes/mode/sql')).pgSQL],
  ['mysql mariadb', async () => (await import('@codemirror/legacy-modes/mode/sql')).mySQL],
  ['tsql mssql', async () => (await import('@codemirror/legacy-modes/mode/sql')).msSQL],
  ['plsql', async () => (await import('@codemirror/legacy-modes/mode/sql')).plSQL],
  ['bash sh shell zsh console', async () => (await import('@codemirror/legacy-modes/mode/shell')).shell],
  ['powershell ps1 pwsh', async () => (await import('@codemirror/legacy-modes/mode/powershell')).powerShell],
  ['html htm vue svelte', async () => (await import('@codemirror/legacy-modes/mode/xml')).html],
  ['xml svg xsl', async () => (await import('@codemirror/legacy-modes/mode/xml')).xml],
  ['css', async () => (await import('@codemirror/legacy-modes/mode/css')).css],
  ['scss', async () => (await import('@codemirror/legacy-modes/mode/css')).sCSS],
  ['less', async () => (await import('@codemirror/legacy-modes/mode/css')).less],
  ['yaml yml', async () => (await import('@codemirror/legacy-modes/mode/yaml')).yaml],
  ['toml', async () => (await import('@codemirror/legacy-modes/mode/toml')).toml],
  ['ini properties conf env', async () => (await import('@codemirror/legacy-modes/mode/properties')).properties],
  ['diff patch', async () => (await import('@codemirror/legacy-modes/mode/diff')).diff],
  ['excel xls spreadsheet', async () => (await import('@codemirror/legacy-modes/mode/spreadsheet')).spreadsheet],
  ['vba vb vbnet basic', async () => (await import('@codemirror/legacy-modes/mode/vb')).vb],
  ['vbscript vbs', async () => (await import('@codemirror/legacy-modes/mode/vbscript')).vbScript],
  ['c h', async () => (await import('@codemirror/legacy-modes/mode/clike')).c],
  ['cpp c++ hpp cc', async () => (await import('@codemirror/legacy-modes/mode/clike')).cpp],
  ['csharp cs c#', async () => (await import('@codemirror/legacy-modes/mode/clike')).csharp],
  ['java', async () => (await import('@codemirror/legacy-modes/mode/clike')).java],
  ['kotlin kt', async () => (await import('@codemirror/legacy-modes/mode/clike')).kotlin],
  ['scala', async () => (await import('@codemirror/legacy-modes/mode/clike')).scala],
  ['dart', async () => (await import('@codemirror/legacy-modes/mode/clike')).dart],
  ['go golang', async () => (await import('@codemirror/legacy-modes/mode/go')).go],
  ['rust rs', async () => (await import('@codemirror/legacy-modes/mode/rust')).rust],
  ['swift', async () => (await import('@codemirror/legacy-modes/mode/swift')).swift],
  ['ruby rb', async () => (await import('@codemirror/legacy-modes/mode/ruby')).ruby],
  ['perl pl', async () => (await import('@codemirror/legacy-modes/mode/perl')).perl],
  ['lua', async () => (await import('@codemirror/legacy-modes/mode/lua')).lua],
  ['r', async () => (await import('@codemirror/legacy-modes/mode/r')).r],
  ['matlab octave', async () => (await import('@codemirror/legacy-modes/mode/octave')).octave],
  ['pascal delphi', async () => (await import('@codemirror/legacy-modes/mode/pascal')).pascal],
  ['latex tex', async () => (await import('@codemirror/legacy-modes/mode/stex')).stex],
  ['dockerfile docker', async () => (await import('@codemirror/legacy-modes/mode/dockerfile')).dockerFile],
  ['nginx', async () => (await import('@codemirror/legacy-modes/mode/nginx')).nginx],
  ['http', async () => (await import('@codemirror/legacy-modes/mode/http')).http],
];

/**
 * Filled once by the loop below and just read afterwards. Its keys must be in lower case, because
 * the look-up lowers the name it is asked for and not the keys.
 */
const byName = new Map<string, Later<StreamParser<unknown>>>();
for (const [names, load] of GRAMMARS) {
  // There is one record for a row, made outside the inner loop, so that "python" and "py" share a
  // single load and its result. The function is passed on and not called here, which leaves the
  // moment of the import to the record.
  const grammar = createLater(load);
  // A name that stood in two rows would belong to the later one, because set replaces what is
  // there. Names may hold signs such as those in "c++" and "c#", but no space, since that is what
  // parts them.
  for (const name of names.split(' ')) byName.set(name, grammar);
}

/** Null for a language that nothing here can read. */
export function grammarOf(language: string): Later<StreamParser<unknown>> | null {
  // "Python" and "PY" both find the first row. A block without a language asks for "", which no
  // row has, and gets null like an unknown name.
  return byName.get(language.toLowerCase()) ?? null;
}
