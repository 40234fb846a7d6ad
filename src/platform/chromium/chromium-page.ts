/*
 * Makes one object of a starting browser and the page in it, usable before the browser is there.
 * Commands wait for the opened browser, while pushes wait for the channel link, which is made
 * together with the request answering and the permissions before the first navigation. What the
 * page's own world reports goes either to listeners or to the guard. The wanted zoom level is kept
 * apart from the one the browser has, so that late or repeated calls cost nothing. Leaving the
 * page disposes of the link and silences the log of failures that follow from it.
 */
import type { Program } from '../application/application.ts';
import { createListeners } from '../listeners.ts';
import type { Log } from '../log.ts';
import type { PageReport } from '../messages/page-report.ts';
import type {
  ContextMenuRequest,
  EditingCommand,
  KeyCombination,
  KeyPress,
  Page,
  PageOptions,
  PdfOptions,
} from '../page.ts';
import type { BrowserFlagOptions } from './browser-flags.ts';
import { callPage } from './call-page.ts';
import type { ChannelLink } from './channel-link.ts';
import type { ProtocolSession } from './devtools-connection.ts';
import { createTurns } from './in-turn.ts';
import { type OpenedPage, openPageBrowser, type PageBrowser } from './page-browser.ts';
import type { LinkingChannelHub } from './page-channels.ts';
import type { PageFiles } from './page-files.ts';
import { createPageNavigation, firstDocument, guardClosing } from './page-navigation.ts';
import { answerRequests } from './page-requests.ts';
import { createPageWorld, type PageWorld } from './page-world.ts';
import { createZoom } from './page-zoom.ts';

type WindowReport = Extract<PageReport, { kind: 'window' }>;

export interface PageServices {
  readonly program: Program;
  readonly hub: LinkingChannelHub;
  readonly log: Log;
}

/** A browser that was started before anybody knew what its page is. */
export interface PreparedBrowser extends PageBrowser {
  /**
   * The level this browser was started with. A page that takes the browser over compares its own
   * level with it.
   */
  readonly zoomLevel: number;
}

interface PageNeeds extends PageServices {
  readonly files: PageFiles;
  readonly options: PageOptions;
  readonly flags: Omit<BrowserFlagOptions, 'name' | 'zoomLevel' | 'reachableHost'>;
  readonly icon?: string | undefined;
  /** Stands in the place of one with these flags. */
  readonly prepared?: PreparedBrowser | undefined;
  /** Asked when the person closes the page. */
  readonly mayClose: () => boolean;
  readonly onWindowReport: (report: WindowReport) => void;
}

interface ChromiumPage extends Page {
  /** Does it as soon as the page is there, in the order of the calls; a page that is gone needs nothing done. */
  command(run: (session: ProtocolSession, opened: OpenedPage) => Promise<unknown>): void;
  /** Settles when nothing of the page and its browser is left on this machine. */
  readonly ended: Promise<void>;
}

/**
 * The names Chromium has for these commands; of the six, "select-all" alone is spelt differently
 * there.
 */
const EDITING_COMMANDS: Readonly<Record<EditingCommand, string>> = {
  undo: 'undo',
  redo: 'redo',
  cut: 'cut',
  copy: 'copy',
  paste: 'paste',
  'select-all': 'selectAll',
};

/**
 * Returns at once, while the browser may still be starting. The callbacks below may name `page`
 * before its declaration because they run after this function has got there.
 */
export function createPage(needs: PageNeeds): ChromiumPage {
  const { options, program, hub, log } = needs;
  const { guard, origin, developmentOrigin } = options;
  const keys = createListeners<KeyPress>();
  const altTaps = createListeners();
  const contextMenus = createListeners<ContextMenuRequest>();
  const motion = createListeners<boolean>();
  const zoomInTurn = createTurns();
  let zoom: ReturnType<typeof createZoom> | null = null;
  // Holds one list for each call that is still in force. Lists are told apart by identity, so two
  // callers can swallow the same key and one can release it without the other losing it.
  const swallowed = new Set<readonly KeyCombination[]>();
  let link: ChannelLink | null = null;
  let destroyed = false;
  let zoomLevel = 0;
  // The level the browser has, or is just being given; `zoomLevel` is the level that is wanted.
  let shownZoomLevel = needs.prepared?.zoomLevel ?? 0;

  const navigation = createPageNavigation({
    origin,
    path: options.path ?? '/',
    command: (run) => page.command(run),
  });
  /** What the caller sets in its own turn is there from the first paint. */
  const flags = () => {
    // The browser starts with this level, so a zoom command that was queued before the start finds
    // both levels equal and does nothing.
    shownZoomLevel = zoomLevel;
    return {
      ...needs.flags,
      name: program.name,
      zoomLevel,
      ...(developmentOrigin && { reachableHost: new URL(developmentOrigin).hostname }),
    };
  };
  // With a prepared browser the flags above are not asked for, and `shownZoomLevel` stays at the
  // level which that browser was started with.
  const { opened, failed, ended, end } = needs.prepared ?? openPageBrowser(flags);
  void failed.then((failure) => program.announcePageGone({ page, ...failure }));
  const world: Promise<PageWorld> = opened.then((target) => createPageWorld({ opened: target, onReport: take }));
  // Whoever asks it for something hears of a failure.
  world.catch(() => {});
  // `link` stays null until this has settled well; `push` waits for this promise in the meantime.
  const linked: Promise<ChannelLink> = opened.then(begin);
  linked.catch((error: Error) => {
    if (!destroyed) log('The page could not be opened', { address: navigation.address, error: error.message });
  });

  // Sets up everything that watches or answers the page, and then navigates. The listeners are
  // added before the page is announced and before the first wait, so that no event of the session
  // falls between.
  async function begin(target: OpenedPage): Promise<ChannelLink> {
    const { session, targetId, browser } = target;
    navigation.watch(target);
    session.on('Page.windowOpen', ({ url }) => refuseWindow(url));
    session.onClosed(leave);
    guardClosing({ session, topFrameId: targetId, mayClose: needs.mayClose });
    program.announcePage(page);
    // The navigation waits for all four: the first document must find its channels, its files and
    // its permissions ready. If one of them fails, nothing is loaded and `linked` rejects, which
    // is logged unless the page has been left.
    const [made] = await Promise.all([
      hub.link(page, session, options.bridge),
      answerRequests({
        options,
        files: needs.files,
        browser: browser.connection.browser,
        topFrameId: targetId,
        log,
        isOwnLoad: navigation.isOwnLoad,
        ...(needs.icon && { icon: needs.icon }),
      }),
      setPermissions(browser.connection.browser, options),
      firstDocument(session),
    ]);
    // From here on `load` and `reload` act by themselves. A `load` that came earlier has merely
    // set the aim, which the `go` below follows.
    link = made;
    navigation.go();
    return made;
  }

  // Can run several times for one page: when the session closes, on `destroy` and when the browser
  // has ended. The link is disposed of once, because it is null afterwards.
  function leave(): void {
    destroyed = true;
    link?.dispose();
    link = null;
  }

  // The guard is asked for what it does with the address; its answer is not used, as no window is
  // opened here in either case.
  function refuseWindow(url: string): void {
    guard.allowsNavigation({ kind: 'new-window', address: url, mainFrame: false });
  }

  // Sorts the reports of the page's world: input and motion go to listeners, the window's state to
  // its owner, attempts to leave the page to the guard. What is left over is something that was
  // refused.
  function take(report: PageReport): void {
    if (report.kind === 'key') keys.tell(report);
    else if (report.kind === 'alt-tap') altTaps.tell();
    else if (report.kind === 'context-menu') contextMenus.tell(report);
    else if (report.kind === 'motion') motion.tell(report.reduced);
    else if (report.kind === 'window') needs.onWindowReport(report);
    else if (report.kind === 'new-window') refuseWindow(report.address);
    else if (report.kind === 'navigation') {
      guard.allowsNavigation({ kind: 'navigation', address: report.address, mainFrame: true });
    } else guard.onRefused?.(report.what, report.address);
  }

  const page: ChromiumPage = {
    get address() {
      return navigation.address;
    },
    get destroyed() {
      return destroyed;
    },
    get zoomLevel() {
      return zoomLevel;
    },
    // Callbacks of one promise start in the order in which they were added, but none waits for the
    // one before it to finish. Work that needs this takes turns besides, as the zoom does.
    command(run) {
      opened
        .then((target) => run(target.session, target))
        .catch((error: Error) => {
          if (!destroyed) log('Chromium has refused a command', { error: error.message });
        });
    },
    push(channel, payload, taken) {
      // Before the link is there, the push waits for it. If the page can't be opened, `taken` is
      // called all the same, so that a sender who counts on it goes on.
      if (link) link.push(channel, payload, taken);
      else linked.then((made) => made.push(channel, payload, taken)).catch(() => taken?.());
    },
    load(path) {
      // The aim is set even without a link, so the first navigation goes to the path asked for
      // last.
      navigation.aim(path);
      if (link) navigation.go();
    },
    reload() {
      if (link) navigation.reload();
    },
    setZoomLevel(level) {
      zoomLevel = level;
      // The level is read when the turn comes, not when the call is made. After calls with 1 and
      // -1.5 in a row, the first turn sets -1.5 and the second finds nothing left to do.
      page.command((_, { browser }) =>
        zoomInTurn(async () => {
          // By now a later call may have asked for another level, or been served already.
          if (shownZoomLevel === zoomLevel) return;
          shownZoomLevel = zoomLevel;
          zoom ??= createZoom(browser);
          await zoom(zoomLevel);
        }),
      );
    },
    setColourScheme(scheme) {
      const features = [{ name: 'prefers-color-scheme', value: scheme ?? '' }];
      page.command((session) => session.send('Emulation.setEmulatedMedia', { features }));
    },
    swallowKeys(combinations) {
      const configure = () => {
        // The page gets the whole list anew, not the change: what is left after a release is sent
        // the same way as what is added.
        const all = JSON.stringify([...swallowed].flat());
        world.then((made) => made.configureGuard(`pageGuard.swallowKeys(${all})`)).catch(() => {});
      };
      // The copy gives this call an identity of its own in the set, and later changes to the
      // caller's list don't reach it.
      const own = [...combinations];
      swallowed.add(own);
      configure();
      return () => {
        // `delete` answers false the second time, so releasing twice sends nothing more.
        if (swallowed.delete(own)) configure();
      };
    },
    edit(command) {
      // Without a key of its own: the guard keeps the press from the page's scripts.
      const commands = [EDITING_COMMANDS[command]];
      page.command((session) => session.send('Input.dispatchKeyEvent', { type: 'keyDown', commands }));
    },
    evaluate: async (expression) => (await world).evaluate(expression),
    droppedFiles: async () => (await world).droppedFiles(),
    call: async (name, argument) => callPage((await opened).session, name, argument),
    openDeveloperTools() {
      if (program.packaged) return;
      page.command((_, { browser, targetId }) => browser.connection.browser.send('Target.openDevTools', { targetId }));
    },
    printToPdf: async (settings) => printToPdf((await opened).session, settings),
    ended: ended.then(leave),
    // Leaving comes before ending: the link is disposed of first, and commands that fail because
    // the browser ends are no longer logged.
    destroy() {
      leave();
      end();
    },
    onLoaded: navigation.onLoaded,
    onKey: keys.add,
    onAltTap: altTaps.add,
    onContextMenu: contextMenus.add,
    onReducedMotion: motion.add,
  };
  return page;
}

/** Grants what the page's guard lists; for everything else Chromium answers "denied" without a question. */
async function setPermissions(browser: ProtocolSession, { origin, guard }: PageOptions): Promise<void> {
  // The empty grant goes out first. It denies the origin everything, and the single permissions
  // sent after it are the exceptions.
  await Promise.all([
    browser.send('Browser.grantPermissions', { origin, permissions: [] }),
    ...guard.permissions.map((name) =>
      browser.send('Browser.setPermission', { origin, permission: { name }, setting: 'granted' }),
    ),
  ]);
}

/**
 * Callers give millimetres and the protocol takes inches: a width of 210 becomes about 8.27, a
 * margin of 10 about 0.39.
 */
const MILLIMETRES_PER_INCH = 25.4;
const A4 = { width: 210, height: 297 };
const MARGINS = { top: 10, right: 10, bottom: 10, left: 10 };
/**
 * The most that one read asks for: 1,048,576 bytes.
 */
const PDF_PIECE_BYTES = 2 ** 20;

/**
 * Prints into a stream inside the browser and fetches it piece by piece. Sizes left out mean an
 * upright A4 sheet with margins of 10 mm.
 */
async function printToPdf(session: ProtocolSession, options: PdfOptions = {}): Promise<Uint8Array> {
  const { margins = MARGINS, footer } = options;
  const { stream: handle } = await session.send('Page.printToPDF', {
    // A long document would hold this process up as one message.
    transferMode: 'ReturnAsStream',
    landscape: options.landscape ?? false,
    printBackground: options.printBackground ?? false,
    paperWidth: (options.paperWidth ?? A4.width) / MILLIMETRES_PER_INCH,
    paperHeight: (options.paperHeight ?? A4.height) / MILLIMETRES_PER_INCH,
    marginTop: margins.top / MILLIMETRES_PER_INCH,
    marginBottom: margins.bottom / MILLIMETRES_PER_INCH,
    marginLeft: margins.left / MILLIMETRES_PER_INCH,
    marginRight: margins.right / MILLIMETRES_PER_INCH,
    // Without a text of its own, Chromium prints date, title and address above.
    ...(footer !== undefined && { displayHeaderFooter: true, headerTemplate: '<span></span>', footerTemplate: footer }),
  });
  if (handle === undefined) throw new Error('Chromium has printed nothing');
  const pieces: Buffer[] = [];
  // The piece that reports the end can carry data too, so it is kept before the loop looks at
  // `eof`.
  for (let atEnd = false; !atEnd; ) {
    const piece = await session.send('IO.read', { handle, size: PDF_PIECE_BYTES });
    pieces.push(Buffer.from(piece.data, piece.base64Encoded ? 'base64' : 'utf8'));
    atEnd = piece.eof;
  }
  // Lets the browser drop what it has stored for the stream.
  await session.send('IO.close', { handle });
  return Buffer.concat(pieces);
}
