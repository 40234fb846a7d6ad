import { existsSync } from 'node:fs';
import { ZOOM_FLAGS } from './page-zoom.ts';

export interface BrowserFlagOptions {
  /** The program's, by which the desktop tells its windows from others. */
  readonly name: string;
  readonly profile: string;
  readonly headless: boolean;
  /** What is seen until the first page has painted. */
  readonly title: string;
  readonly background: string;
  readonly width: number;
  readonly height: number;
  readonly zoomLevel: number;
  /** Opens a port on this machine through which any program can act as the person: development builds only. */
  readonly debuggingPort: boolean;
  /** A host of this machine that pages may reach: a development server. */
  readonly reachableHost?: string;
}

const WITHOUT = [
  ...['Translate', 'NetworkTimeServiceQuerying', 'AutofillServerCommunication', 'OptimizationHints', 'MediaRouter'],
  // It drops what is typed while the same address is on its way, also when that is failing or hangs.
  'IgnoreDuplicateNavs',
  // Pages of the browser's own, with a process each, for an address bar that nobody sees.
  ...['WebUIOmniboxPopup', 'WebUIOmniboxAimPopup', 'WebUIOmniboxFullPopup'],
];

/** Chromium asks its maker's servers for updates and much else; these leave it nobody to ask and nothing to ask for. */
const SILENCE = [
  '--disable-component-extensions-with-background-pages',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-breakpad',
  // Asked at each start who is signed in there, whatever the preferences say.
  '--gaia-url=https://accounts.invalid',
];

/** What neither a header nor a permission keeps from a page: ways off this machine, and windows of the browser's own. */
const WALLS = [
  // Peers are reached past the requests that the platform answers; their names and addresses can carry any text.
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
  '--disable-speech-api',
  '--disable-blink-features=FileSystemAccessLocal,EyeDropperAPI,DocumentPictureInPictureAPI',
];

/** Without these a hidden or covered page gets one timer a second. */
const WAKEFULNESS = [
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
];

const OF_THE_SYSTEM: Partial<Record<NodeJS.Platform, () => readonly string[]>> = {
  // Without a graphics device Chromium tries for a while to find one.
  linux: () => ['--password-store=basic', ...(existsSync('/dev/dri') ? [] : ['--disable-gpu'])],
  darwin: () => ['--use-mock-keychain'],
};

/** What every browser is started with, whatever its pages are; `without` names what else of Chromium isn't wanted. */
export function commonFlags(without: readonly string[] = []): string[] {
  return [
    '--no-first-run',
    '--no-default-browser-check',
    ...SILENCE,
    // Chromium takes one list of them: that of the last flag.
    `--disable-features=${[...WITHOUT, ...without].join()}`,
    ...WALLS,
    ...(OF_THE_SYSTEM[process.platform]?.() ?? []),
    // Chromium refuses to sandbox what root runs.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];
}

export function browserFlags(options: BrowserFlagOptions, knowsPlace: boolean): string[] {
  const { name, headless, title, background, width, height, debuggingPort, reachableHost } = options;
  // Chromium keeps the window's place by the address up to its question mark: it is the same in light and dark.
  const firstPage = `data:text/html,<title>${encodeURIComponent(title)}</title><body id=? bgcolor=${encodeURIComponent(background)}>`;
  return [
    ...(debuggingPort ? ['--remote-debugging-port=0'] : []),
    `--app=${firstPage}`,
    // It would win over the size that the person has given the window.
    ...(headless || !knowsPlace ? [`--window-size=${width},${height}`] : []),
    ...(headless ? ['--headless=new'] : []),
    ...commonFlags(),
    ...(process.platform === 'linux' ? [`--class=${name}`] : []),
    ...ZOOM_FLAGS,
    // Silences the bar that warns of the rules below.
    '--test-type',
    `--host-resolver-rules=MAP * ~NOTFOUND${reachableHost ? `, EXCLUDE ${reachableHost}` : ''}`,
    ...WAKEFULNESS,
    // Before a page has painted, Chromium shows colours of its own.
    ...(isDark(background) ? ['--force-dark-mode'] : []),
  ];
}

export function browserEnvironment({ background }: BrowserFlagOptions): NodeJS.ProcessEnv {
  // An empty window has the colour of the system's theme.
  return process.platform === 'linux' && isDark(background)
    ? { ...process.env, GTK_THEME: 'Adwaita:dark' }
    : process.env;
}

function isDark(colour: string): boolean {
  const [red = 0, green = 0, blue = 0] = (colour.match(/[0-9a-f]{2}/gi) ?? []).map((byte) => Number.parseInt(byte, 16));
  return 0.3 * red + 0.6 * green + 0.1 * blue < 128;
}
