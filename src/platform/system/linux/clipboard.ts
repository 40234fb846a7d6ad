/*
 * Reads and writes the clipboard by running command-line programs. Which ones is settled once,
 * when the clipboard is created: a set `WAYLAND_DISPLAY` chooses wl-clipboard, anything else
 * xclip.
 */
import type { Clipboard } from '../../services/clipboard.ts';
import { feed, outputOf } from '../run-program.ts';

const TEXT = 'text/plain;charset=utf-8';
const PNG = 'image/png';

/** By wl-clipboard or xclip; every call fails where neither is installed. */
export function createClipboardPrograms(env = process.env): Clipboard {
  const onWayland = Boolean(env.WAYLAND_DISPLAY);
  const write = (type: string, content: string | Uint8Array) =>
    onWayland
      ? feed('wl-copy', ['--type', type], content)
      : feed('xclip', ['-selection', 'clipboard', '-in', '-target', type === TEXT ? 'UTF8_STRING' : type], content);
  return {
    // Without `--no-newline`, `wl-paste` would end the text with a line break that nobody copied.
    readText: () =>
      onWayland
        ? outputOf('wl-paste', ['--no-newline', '--type', 'text'])
        : outputOf('xclip', ['-selection', 'clipboard', '-out', '-target', 'UTF8_STRING']),
    writeText: (text) => write(TEXT, text),
    writePicture: (png) => write(PNG, png),
  };
}
