import { mkdir, writeFile } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import { commonFlags } from '../chromium/browser-flags.ts';

/** Where the person sees the pages. */
export interface PersonsScreen {
  /** Device pixels to a page pixel. */
  readonly scale: number;
  /** What the browser calls itself that shows them; empty where none does. */
  readonly userAgent: string;
}

/**
 * After a press it has a page's timers wait for the next frame, but not the end of the picker that the press has opened
 * unseen: the page could not tell of it any more.
 */
const WITHOUT = ['DeferRendererTasksAfterInput'];

interface WebFlagOptions extends PersonsScreen {
  readonly languages: readonly string[];
  readonly proxyPort: number;
}

export function webFlags({ languages, scale, userAgent, proxyPort }: WebFlagOptions): string[] {
  return [
    '--headless=new',
    '--no-startup-window',
    // It would end the page's process, for want of a window to show the preview in.
    '--disable-print-preview',
    `--accept-lang=${languages.join(',')}`,
    `--force-device-scale-factor=${scale}`,
    ...(userAgent ? [`--user-agent=${userAgent}`] : []),
    `--proxy-server=http://127.0.0.1:${proxyPort}`,
    '--proxy-bypass-list=<-loopback>',
    ...commonFlags(WITHOUT),
  ];
}

/** The program that a system of this kind starts for addresses such as "mailto:". */
const STARTER = 'xdg-open';

export async function webEnvironment(profile: string): Promise<NodeJS.ProcessEnv> {
  // A display that is gone would take WebGL from the pages.
  const { DISPLAY: _display, WAYLAND_DISPLAY: _wayland, ...environment } = process.env;
  if (process.platform !== 'linux') return environment;
  // Any site could start programs by it, without a click: one that does nothing stands before the real one.
  const programs = join(profile, 'no-programs');
  await mkdir(programs, { recursive: true, mode: 0o700 });
  await writeFile(join(programs, STARTER), '#!/bin/sh\n', { mode: 0o700 });
  return { ...environment, PATH: [programs, process.env.PATH].join(delimiter) };
}
