/*
 * Puts a Python script in the place of Blender and lets probeBlender run it, so the probe's code
 * runs for real against a small `bpy`.
 */
import { chmodSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { probeBlender } from './run-blender.ts';

/** Runs what it is given with the tests' own `bpy`. */
const BLENDER = `#!/usr/bin/env python3
import sys
sys.dont_write_bytecode = True
sys.path.insert(0, ${JSON.stringify(join(import.meta.dirname, 'test-blender'))})
assert sys.argv[1:3] == ["--background", "--python-expr"]
exec(sys.argv[3], {"__name__": "__main__"})
`;

test('Blender tells of itself without being open', async () => {
  const program = join(mkdtempSync(join(tmpdir(), 'Мой Blender ')), 'blender.exe');
  writeFileSync(program, BLENDER);
  // The script is started directly as a program, which needs the right to execute; its folder's
  // name tests blanks and Cyrillic letters.
  chmodSync(program, 0o700);
  expect(await probeBlender(program)).toMatchObject({
    version: [5, 1, 0],
    online: true,
    addon: { module: 'bl_ext.user_default.mcp', version: '1.0.3' },
  });
});
