/*
 * Finds how much room the main display leaves for windows, in page pixels. xprop tells the window
 * manager's area and the font resolution, xrandr the main display's rectangle. Both run at once,
 * and a failed one counts as empty output, so without xrandr the area is used uncut.
 */
import { outputOf } from '../run-program.ts';

interface Area {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** The window manager's answer spans all displays, so it is cut to the main one where that is known. */
export async function workArea(): Promise<{ width: number; height: number } | null> {
  const [properties, displays] = await Promise.all([
    outputOf('xprop', ['-root', '_NET_WORKAREA', 'RESOURCE_MANAGER']).catch(() => ''),
    outputOf('xrandr', ['--current']).catch(() => ''),
  ]);
  const [, left, top, width, height] =
    /^_NET_WORKAREA.*= (\d+), (\d+), (\d+), (\d+)/m.exec(properties)?.map(Number) ?? [];
  if (!width || !height) return null;
  // xprop prints the tab as a backslash and a "t", so the pattern looks for these two characters.
  // A resolution of 144 gives 144 / 96 = 1.5, and 2880 pixels become 1920; without an entry the
  // scale is 1.
  const scale = Number(/Xft\.dpi:\\t(\d+)/.exec(properties)?.[1] ?? 96) / 96;
  const area = common({ left: left ?? 0, top: top ?? 0, width, height }, mainDisplay(displays));
  return { width: Math.round(area.width / scale), height: Math.round(area.height / scale) };
}

function mainDisplay(displays: string): Area | null {
  // The space before "connected" keeps "disconnected" from matching.
  const [, width, height, left, top] = / connected primary (\d+)x(\d+)\+(\d+)\+(\d+)/.exec(displays)?.map(Number) ?? [];
  return width && height ? { left: left ?? 0, top: top ?? 0, width, height } : null;
}

function common(area: Area, display: Area | null): Area {
  if (!display) return area;
  const left = Math.max(area.left, display.left);
  const top = Math.max(area.top, display.top);
  const right = Math.min(area.left + area.width, display.left + display.width);
  const bottom = Math.min(area.top + area.height, display.top + display.height);
  // Rectangles that don't overlap would give a negative size, so the whole display is taken then.
  return right > left && bottom > top ? { left, top, width: right - left, height: bottom - top } : display;
}
