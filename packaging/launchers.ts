import { SYSTEM_LISTS } from '../scripts/authorities.mjs';

/** Found through links, too: a menu and a command have one each. */
const FOLDER = 'folder=$(dirname "$(readlink -f "$0")")';

/** Which authorities hold is asked of a program only where somebody has named more: it would slow each start. */
const AUTHORITIES = `if [ -n "$NODE_EXTRA_CA_CERTS$SSL_CERT_FILE" ]; then
  NODE_EXTRA_CA_CERTS=$("$folder/node" "$folder/dist/authorities.mjs")
else
  for list in ${SYSTEM_LISTS.join(' ')}; do
    if [ -e "$list" ]; then NODE_EXTRA_CA_CERTS=$list; break; fi
  done
fi
export NODE_EXTRA_CA_CERTS
`;

/** Starts the program by its own Node, which nothing of the person's development settings reaches. */
export function programLauncher(platform: NodeJS.Platform): string {
  if (platform === 'win32') {
    return [
      '@echo off',
      'set NODE_OPTIONS=',
      'if not defined UV_THREADPOOL_SIZE set UV_THREADPOOL_SIZE=32',
      'start "" /b "%~dp0node.exe" "%~dp0dist\\main\\main.js" %*',
      '',
    ].join('\r\n');
  }
  return `#!/bin/sh
${FOLDER}
unset NODE_OPTIONS ORVANTA_DATA_DIR
${platform === 'linux' ? AUTHORITIES : ''}# Node looks up half as many names at a time as it has threads; a web page asks for dozens.
export UV_THREADPOOL_SIZE="\${UV_THREADPOOL_SIZE:-32}"
exec "$folder/node" "$folder/dist/main/main.js" "$@"
`;
}

/** Stands where an engine's executable would. */
export const PRACTICE_ENGINE_LAUNCHER = `#!/bin/sh
${FOLDER}
exec "$folder/../node" "$folder/practice-engine/engine.js" "$@"
`;
