/*
 * Makes one web page out of a Chromium target and drives it through its protocol session. The page
 * object is returned at once, while begin() connects its helpers in the background; commands wait
 * for that through ready, and what begin() fills in is null until then. Everything the helpers
 * notice comes back through change() and raise(), which keep the state and tell the listeners.
 * Once the page is gone, raise() tells nothing more.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { type FrameProcess, followFrameProcesses, type PageTarget } from '../chromium/frame-processes.ts';
import { createListeners } from '../listeners.ts';
import type { Log } from '../log.ts';
import { createPageTools } from './create-page-tools.ts';
import { type DocumentRequests, followDocumentRequests } from './document-requests.ts';
import { betweenDocuments, followNavigation } from './follow-navigation.ts';
import { createHands, type Hands } from './hands/create-hands.ts';
import { judgeCertificates } from './page-certificates.ts';
import { answerDialogs } from './page-dialogs.ts';
import { createPageHistory, type PageHistory } from './page-history.ts';
import { createPageSize } from './page-size.ts';
import type { PageTools } from './page-tools.ts';
import { createPaintedFrames } from './painted-frames.ts';
import { watchSite } from './watch-site.ts';
import type { WebGuard, WebPage, WebPageEvent, WebPageState, WebView } from './web-pages.ts';
import type { PageSurroundings } from './web-process.ts';

export interface ChromiumWebPage extends WebPage {
  /** Also the id of its main frame; null until Chromium has it. */
  readonly targetId: string | null;
  owns(frameId: string): boolean;
  isOnItsWayTo(address: string): boolean;
  raise(event: WebPageEvent): void;
  /**
   * Told once, however the page goes. After close() this is the only news of it, as no event of
   * the kind 'gone' is raised then.
   */
  onGone(listener: () => void): void;
}

interface WebPageNeeds {
  readonly target: Promise<PageTarget>;
  /** Its first document is on its way already, and Chromium tells only when it has come. */
  readonly hasBegun: boolean;
  readonly surroundings: Promise<PageSurroundings>;
  readonly guard: WebGuard;
  /** The guard may judge other requests than before. */
  readonly reviewRequests: () => Promise<unknown>;
  readonly enter: (process: FrameProcess) => void;
  readonly log: Log;
}

const CAPTURE_LIMIT_MS = 5000;
/** A page that is only busy has time to answer. */
const HANGS_AFTER_MS = 5000;
const LOOKS_EVERY_MS = 1000;

const EMPTY: WebPageState = {
  address: '',
  origin: 'null',
  title: '',
  icon: null,
  loading: false,
  canGoBack: false,
  canGoForward: false,
};

export function createWebPage(needs: WebPageNeeds): ChromiumWebPage {
  const { target, hasBegun, surroundings, guard, reviewRequests, enter, log } = needs;
  const events = createListeners<WebPageEvent>();
  const goings = createListeners();
  const size = createPageSize();
  const frames = createPaintedFrames({
    capture: size.capture,
    onBlind: async () => (await surroundings).process.freeDrawing(),
  });
  // The main frame and those below it, across all processes of the page.
  const frameIds = new Set<string>();
  let state = { ...EMPTY, loading: hasBegun };
  let gone = false;
  // What the page is shown in, and what it is kept alive for while it isn't shown. The first goes
  // before the second in settleView().
  let view: WebView | null = null;
  let awake: WebView | null = null;
  let targetId: string | null = null;
  // The address asked for last. A look that began for an earlier one reports this one when the
  // page hangs.
  let wanted = '';
  let requests: DocumentRequests | null = null;
  let destination: () => string | null = () => null;
  let hands: Hands | null = null;
  let history: PageHistory | null = null;
  let beforePerson: (() => Promise<unknown>) | null = null;
  let frameLoads = hasBegun;
  /** Addresses on their way to Chromium: that the page before has stopped loading says nothing of them. */
  let handedOver = 0;
  // A new object for each load, compared by identity: two loads of the same address still differ,
  // and only the later one goes on.
  let lastLoad = {};

  const leave = () => {
    gone = true;
    frames.end();
    hands?.dispose();
    goings.tell();
  };
  // For 'gone' the page is taken apart before the listeners hear of it, so they find it gone
  // already. Whatever they raise in answer is dropped.
  const raise = (event: WebPageEvent) => {
    if (gone) return;
    if (event.kind === 'gone') leave();
    events.tell(event);
    void reviewRequests();
  };
  // Compares only the fields given, by identity, and stays silent if none differs: loading set to
  // false twice raises one event. The state is replaced, not altered, so one that was read earlier
  // keeps its values.
  const change = (part: Partial<WebPageState>) => {
    const next = { ...state, ...part };
    const names = Object.keys(part) as (keyof WebPageState)[];
    if (names.every((name) => state[name] === next[name])) return;
    state = next;
    raise({ kind: 'changed' });
  };
  // Without an argument it tells again what the frame did last, for when only handedOver has
  // changed. With two addresses handed over, a frame that stops still leaves loading true, until
  // both have been dealt with and the count is 0.
  const tellLoading = (loads = frameLoads) => {
    frameLoads = loads;
    change({ loading: frameLoads || handedOver > 0 });
  };

  const begin = async (): Promise<PageTarget> => {
    const [opened, { process, proxy }] = await Promise.all([target, surroundings]);
    const { session, connection } = opened;
    const made = createHands({
      session,
      targetId: opened.targetId,
      clipboard: process.clipboard,
      chooseFiles: (asked) => guard.chooseFiles(page, asked),
      beforeTouch: () => beforePerson?.() ?? null,
      onNews: (news) => raise({ kind: 'view', news }),
      onTouched(how) {
        frames.touched();
        if (how !== 'wheel') history?.stay();
        raise({ kind: 'touched', how });
      },
    });
    hands = made;
    targetId = opened.targetId;
    frameIds.add(targetId);
    // A crash is told as a page that has gone without being closed. The target would stay behind
    // in the browser, so it is closed as well.
    session.on('Inspector.targetCrashed', () => {
      raise({ kind: 'gone', closed: false });
      connection.browser.send('Target.closeTarget', { targetId: opened.targetId }).catch(() => {});
    });
    const documents = followDocumentRequests(opened);
    requests = documents;
    const way = createPageHistory({ target: opened, change });
    history = way;
    destination = followNavigation({
      ...{ target: opened, proxy, request: () => documents.last },
      ...{ change, tellLoading, onEntry: way.read, raise },
    });
    judgeCertificates({
      session,
      proxy,
      mainAddress: () => documents.last?.address ?? null,
      shownAddress: () => state.address,
      trusts: (certificate) => guard.trustsCertificate(page, certificate),
      onRefused: (address, error) => raise({ kind: 'failed', address, error }),
    });
    await followFrameProcesses({
      ...opened,
      enter(process) {
        // Heard in each process, as a frame of another site can add to the history of the page
        // too.
        for (const event of ['Page.frameNavigated', 'Page.navigatedWithinDocument'] as const) {
          process.session.on(event, way.moved);
        }
        process.session.on('Page.frameAttached', ({ frameId }) => frameIds.add(frameId));
        process.session.on('Page.frameDetached', ({ frameId, reason }) => {
          // The other reason is a swap: the frame goes on living in another process under the same
          // id, and must still be owned.
          if (reason === 'remove') frameIds.delete(frameId);
        });
        answerDialogs({ session: process.session, guard, page, raise });
        watchSite(process, {
          onSign: change,
          onPermissionRefused: (permission) => raise({ kind: 'permission-refused', permission }),
        });
        made.enter(process);
        enter(process);
      },
    });
    return opened;
  };

  // Runs at once or as soon as the page is ready, in the order of the calls, but doesn't wait for
  // the command before to finish. Nothing is thrown at the caller: errors go to the log, and to
  // nowhere once the page is gone.
  const command = (run: (opened: PageTarget) => Promise<unknown>) => {
    ready.then(run).catch((error: Error) => {
      if (!gone) log('Chromium has refused a command for a web page', { error: error.message });
    });
  };

  /**
   * What hangs would hold up the next document for ever, also when it begins to only as it is told to go. While a site is
   * asked for that document, no page answers, however well it is: so this comes before the frame is sent there.
   */
  const lookWhetherItHangs = (next: string) => {
    wanted = next;
    // There is no document yet that could hang.
    if (state.address === '') return;
    const before = requests?.count;
    command(async ({ session }) => {
      const ask = () => session.send('Runtime.evaluate', { expression: '0' });
      // Another document that is on its way would keep the page from answering, and nobody wants it any more.
      if (destination() !== null) session.send('Page.stopLoading').catch(() => {});
      // True until the page has answered once. After that, silence tells of a hanging page only
      // while no further document has been requested; otherwise the page may just be waiting for
      // the site.
      let canAnswer = true;
      do {
        // The next document may have taken the place already, in a process that hangs still.
        const answer = ask()
          .catch(ask)
          .catch(() => {});
        // The timer doesn't keep the program running. A page that answers at once and then hangs
        // is asked again after 1000 ms and given 5000 more, so it is reported after about six
        // seconds.
        const limit = wait(HANGS_AFTER_MS, 'late', { ref: false });
        if ((await Promise.race([answer, limit])) === 'late') {
          if (canAnswer || requests?.count === before) raise({ kind: 'hangs', next: wanted });
          return;
        }
        canAnswer = false;
        await wait(LOOKS_EVERY_MS, null, { ref: false });
      } while (state.loading && requests?.count === before && !gone);
    });
  };

  /** What came of it at once, if anything did. */
  const send = async (session: PageTarget['session'], address: string, isWanted: () => boolean) => {
    const asked = { address, method: 'GET', type: 'Document', mainFrame: true, page };
    // A guard that fails counts as a refusal, so no address goes to Chromium unjudged.
    const refusal = await guard.refusalOf(asked).catch(() => 'closed' as const);
    // Looking a name up takes its time: another address may be asked for by now.
    if (!isWanted() || refusal === 'stopped') return null;
    if (refusal) return { kind: 'refused', address, refusal } as const;
    history?.stay();
    requests?.expect(address);
    // Has the shape of an answer without a loader, so that a command Chromium rejects ends as an
    // invalid address too. An error that comes with a loaderId belongs to a navigation that did
    // begin, and isn't reported here.
    const refused = { errorText: 'It takes no such address', loaderId: undefined };
    const { errorText, loaderId } = await session.send('Page.navigate', { url: address }).catch(() => refused);
    // Nothing was begun: the place lies within the document, or the address is longer than Chromium takes, or none.
    return errorText && !loaderId ? ({ kind: 'failed', address, error: 'ERR_INVALID_URL' } as const) : null;
  };

  const go = (way: 'back' | 'forward') =>
    command(async () => {
      const entry = await history?.find(way);
      if (!entry) return;
      lookWhetherItHangs(entry.address);
      // A command of its own, so that it is queued behind the look that was just asked for. Called
      // directly, it would leave before the page is asked whether it answers.
      command(() => {
        requests?.expect();
        return entry.enter();
      });
    });

  const page: ChromiumWebPage = {
    get state() {
      return state;
    },
    get gone() {
      return gone;
    },
    get targetId() {
      return targetId;
    },
    owns: (frameId) => frameIds.has(frameId),
    isOnItsWayTo: (address) => address === destination(),
    raise,
    onGone: goings.add,
    load(address) {
      // Counted before anything is awaited, so the page shows as loading while the guard still
      // judges the address. It is taken back whatever the outcome, also for a load that a later
      // one has overtaken.
      handedOver += 1;
      tellLoading();
      lookWhetherItHangs(address);
      const load = {};
      lastLoad = load;
      command(async ({ session }) => {
        const outcome = await send(session, address, () => lastLoad === load);
        handedOver -= 1;
        tellLoading();
        if (outcome) raise(outcome);
      });
    },
    reload({ fresh } = { fresh: false }) {
      // Told before Chromium reports it, so the page counts as loading from the call on.
      tellLoading(true);
      lookWhetherItHangs(state.address);
      command(({ session }) => {
        requests?.expect();
        return betweenDocuments(() => session.send('Page.reload', { ignoreCache: fresh }));
      });
    },
    goBack: () => go('back'),
    goForward: () => go('forward'),
    show(next) {
      // Set at once, not in the command: input() and settleView() go by the newest view, even if
      // several calls wait for the page to be ready.
      view = next;
      command(async ({ session }) => {
        hands?.show(next !== null);
        // Sent first: the first picture would else have the size of a window of Chromium’s own.
        const settled = settleView(session);
        if (next) frames.start(session);
        else frames.stop(session);
        await settled;
      });
    },
    keepAwake(next) {
      awake = next;
      // While the page is shown, its view decides. The new value then takes effect with
      // show(null).
      if (!view) command(({ session }) => settleView(session));
    },
    nextFrame: frames.next,
    input(input) {
      // One that is hidden would never answer.
      if (!view) return;
      frames.hurry();
      command(async () => hands?.input(input));
    },
    async capture(quality) {
      const { session } = await ready;
      // A hanging page would leave the caller waiting for ever. Null stands for the time running
      // out after 5000 ms.
      const limit = wait(CAPTURE_LIMIT_MS, null, { ref: false });
      const data = await Promise.race([size.capture(session, { format: 'jpeg', quality }), limit]);
      if (data === null) throw new Error('The page hangs: there is no picture of it');
      return { number: 0, contentType: 'image/jpeg', base64: data };
    },
    async guarded() {
      await ready;
      await reviewRequests();
    },
    openTools(scripts) {
      const tools = createPageTools({
        scripts,
        target: Promise.all([ready, surroundings]).then(([opened, { process }]) => process.attachAgain(opened)),
        capture: async (picture) => size.capture((await ready).session, picture),
        holdPicture: frames.hold,
        // There is room for one such work: a later call replaces the earlier, also that of other
        // tools of this page.
        beforePerson(work) {
          beforePerson = work;
        },
      });
      const input: PageTools['input'] = (given) => {
        // Moving the pointer or letting go of it doesn't count as use of the page here; pressing
        // it does, and so does input of any other kind.
        if (given.kind !== 'pointer' || given.type === 'down') history?.stay();
        return tools.input(given);
      };
      return { ...tools, input };
    },
    close() {
      if (gone) return;
      // Comes first, so that nothing Chromium says during the closing is raised. The target is
      // awaited rather than ready: the page can be closed though begin() has failed or still runs.
      leave();
      target
        .then(({ connection, targetId: id }) => connection.browser.send('Target.closeTarget', { targetId: id }))
        .catch(() => {}); // It has gone by itself.
    },
    onEvent: events.add,
  };

  // Reads the views when it runs, not when it was asked for. With neither of them the size stays
  // as it was, and the page loses its emulated focus.
  async function settleView(session: PageTarget['session']): Promise<void> {
    const lived = view ?? awake;
    await Promise.all([
      lived && size.set(session, lived),
      session.send('Emulation.setFocusEmulationEnabled', { enabled: lived !== null }),
    ]);
  }

  // Must come after page and the variables above, which begin() and its callbacks use.
  const ready = begin();
  // Attached before any command can be, so the page is gone by the time waiting commands fail, and
  // the log gets one entry instead of one for each.
  ready.catch((error: Error) => {
    if (gone) return;
    log('A web page could not be opened', { error: error.message });
    raise({ kind: 'gone', closed: false });
  });
  return page;
}
