/*
 * Runs the support code's `identify`, `scene` and `screenshot` in a test Blender and checks the
 * values that come back. Each test starts an instance of its own. Inside a test the runs share its
 * state, so a change made by one run is what the next one sees.
 */
import { expect, test } from 'vitest';
import { blenderCall } from './blender-code.ts';
import { startTestBlender } from './test-blender/test-blender.ts';

const ADDON = { module: 'bl_ext.user_default.mcp', version: '1.0.3' };

test.each([false, true])('Blender says who it is, also to code whose names are kept apart: %s', async (namesApart) => {
  const { run, owner } = await startTestBlender({ namesApart });
  const identify = (change: string) => run(`import bpy\n${change}\n${blenderCall('identify()')}`);
  const identity = { application: 'blender', pid: owner.pid, version: [5, 1, 0], background: false, online: true };
  expect(await identify('')).toEqual({ ...identity, addon: ADDON });
  // Another maker's extension may have the same name.
  expect(await identify('bpy.install_addon("Somebody")')).toEqual({ ...identity, addon: null });

  // Blender could not switch it on: what is missing is the access, not the add-on.
  const offline =
    'bpy.install_addon("Blender Lab")\nbpy.context.preferences.addons.clear()\nbpy.app.online_access = False';
  // With access off and the list of enabled add-ons emptied, the installed add-on is still
  // reported.
  expect(await identify(offline)).toEqual({ ...identity, online: false, addon: ADDON });
  // The emptied list remains from the run before. With access back on, the same add-on counts as
  // not enabled, hence null.
  expect(await identify('bpy.app.online_access = True')).toEqual({ ...identity, addon: null });
});

test('a scene is told in pages that fit, whatever its objects are called', async () => {
  const { run } = await startTestBlender();
  await run(`
import bpy
root = bpy.new_object("Корень", kind="EMPTY", location=(float("nan"), 1.00004, float("inf")))
for index in range(300):
    bpy.new_object(f"Куб {index} " + "ю" * 50, parent=root)
bpy.view_layer.objects.active = root
bpy.view_layer.objects.selected.extend(bpy.scene.objects)
bpy.data.filepath = "/home/me/Дом.blend"`);
  // The arguments are offset, most objects and most characters.
  const page = async (call: string) => (await run(blenderCall(call))) as { objects: object[]; nextOffset: number };
  // All 301 objects would pass the limit of 500, so it is the 60,000 characters that end this
  // page.
  const first = await page('scene(0, 500, 60000)');
  expect(first).toMatchObject({
    ...{ file: 'Дом.blend', dirty: true, scene: 'Scene', frame: 1, active: 'Корень', total: 301, offset: 0 },
    selectedNotListed: expect.any(Number),
    materials: [],
  });
  // JSON has no NaN or infinity, so these coordinates arrive as null, and 1.00004 is rounded to 1.
  expect(first.objects[0]).toEqual({
    ...{ name: 'Корень', type: 'EMPTY', location: [null, 1, null], dimensions: [2, 2, 2] },
    ...{ parent: null, hidden: false, vertices: null },
  });
  expect(JSON.stringify(first).length).toBeLessThan(60_000);
  // The page began at 0, so the next offset equals the number of objects listed.
  expect(first.nextOffset).toBe(first.objects.length);

  // Ten times the room lets the remainder fit at once, and a null `nextOffset` marks the end.
  const rest = await page(`scene(${first.nextOffset}, 500, 600000)`);
  expect(rest.objects).toHaveLength(301 - first.nextOffset);
  expect(rest).toMatchObject({ nextOffset: null });
  expect(rest.objects.at(-1)).toMatchObject({ parent: 'Корень', vertices: 8 });
});

test('a window is made smaller until its picture fits; where there is none, or none that fits, this is said', async () => {
  const { run } = await startTestBlender();
  const shrunk = (await run(blenderCall('screenshot(100000)'))) as { png: string };
  const bytes = Buffer.from(shrunk.png, 'base64');
  expect(bytes.subarray(1, 4).toString()).toBe('PNG');
  // The lower bound catches a picture that was shrunk much further than the limit asks.
  expect(bytes.length).toBeGreaterThan(50_000);
  expect(bytes.length).toBeLessThanOrEqual(100_000);
  expect(await run(blenderCall('screenshot(100)'))).toEqual({ failed: 'too_large' });
  await run('import bpy\nbpy.app.background = True');
  expect(await run(blenderCall('screenshot(100000)'))).toEqual({ failed: 'no_window' });
});
