import type { WebInput, WebViewNews } from '../../platform/messages/web-view.ts';
import type { WebFrame, WebPage, WebPageEvent, WebRefusal, WebView } from '../../platform/web/web-pages.ts';
import { type BrowserTab, MAX_TYPED_LENGTH, type NavigateAction } from '../../shared/browser-thread.ts';
import { cutText } from '../../shared/cut-text.ts';
import { withoutLogin } from './address-secrets.ts';
import { TabCalls } from './agent/tab-calls.ts';
import { WhoseHand } from './agent/whose-hand.ts';
import { TabDialogs } from './tab-dialogs.ts';
import { isIconAddress, isRestorableUrl, MAX_TITLE_LENGTH, type StoredTab, withoutSecrets } from './tabs-file.ts';

const SNAPSHOT_QUALITY = 90;
export const BLANK = 'about:blank';

const REFUSALS: Readonly<Record<WebRefusal, string>> = {
  closed: 'address-closed',
  unresolved: 'ERR_NAME_NOT_RESOLVED',
};

/** The words by which the panel knows what a page was refused, by the names of the web's Permissions API. */
const BLOCKED_KINDS: Readonly<Record<string, string>> = {
  geolocation: 'location',
  notifications: 'notifications',
  push: 'notifications',
  midi: 'midi',
  'clipboard-read': 'clipboard-read',
  camera: 'camera',
  microphone: 'microphone',
  'camera-and-microphone': 'camera-and-microphone',
  fullscreen: 'fullscreen',
  'external-app': 'external-app',
  prompt: 'prompt',
  print: 'print',
  'picture-in-picture': 'picture-in-picture',
};

/** Who holds the tabs and gives them their pages. */
export interface TabHost {
  openPage(): WebPage;
  /** Its record or its place in the panel may be another than before; "looks": only what its page calls itself. */
  onChanged(tab: Tab, what?: 'looks'): void;
  onView(tab: Tab, news: WebViewNews): void;
  onOpened(opener: Tab, page: WebPage, address: string): void;
  onLink(opener: Tab, address: string): void;
  /** By the page's own script. */
  onClosed(tab: Tab): void;
}

type LoadEvent = Extract<WebPageEvent, { kind: 'leaving' | 'arrived' | 'failed' | 'refused' }>;

export type TabOrigin = Pick<StoredTab, 'id' | 'openedBy'> & Partial<Omit<StoredTab, 'id' | 'openedBy'>>;

/** One tab of a chat: what is known of it, and its page while that is awake. */
export class Tab {
  readonly id: string;
  readonly openedBy: BrowserTab['openedBy'];
  readonly presetSite: string | undefined;
  readonly openedFrom: Tab | null;
  readonly hand: WhoseHand;
  readonly dialogs = new TabDialogs();
  readonly calls = new TabCalls();

  readonly #host: TabHost;
  #url: string;
  /** On its way here; null when it has come, or nothing comes of it. */
  #asked: string | null = null;
  /** Only what the person or the agent has asked for, and only until the person is at work in the page that is still there. */
  #isAskedShown = false;
  #title: string;
  #icon: string | null;
  /** Undefined when it has to be made anew, which takes its time with thousands of tabs. */
  #stored: StoredTab | null | undefined;
  #page: WebPage | null = null;
  #stopFollowing = () => {};
  #view: WebView | null = null;
  #awake: WebView | null = null;
  #method = 'GET';
  #failure: string | null = null;
  /** The last address that was asked for without a scheme. */
  #schemeAddedTo: string | null = null;
  /** Another page is on its way. Until it comes, the person goes on seeing that the last one failed. */
  #isLeaving = false;
  #typedIn = false;
  #isEmpty = true;
  #blocked: BrowserTab['blocked'] = null;
  /** Nobody saw the page when that was refused. */
  #isBlockedUnseen = false;
  /** Of the present document: each is told once, a refused download once a press. */
  readonly #announced = new Set<string>();
  #refusedCertificate: { readonly host: string; readonly fingerprint: string } | null = null;

  constructor(host: TabHost, origin: TabOrigin, openedFrom?: Tab) {
    const { id, openedBy, url = '', title = '', favicon, presetSite } = origin;
    this.#host = host;
    this.id = id;
    this.openedBy = openedBy;
    this.presetSite = presetSite;
    this.openedFrom = openedFrom ?? null;
    this.hand = new WhoseHand(origin, openedFrom?.hand);
    this.#url = url;
    this.#title = title;
    this.#icon = favicon ?? null;
  }

  get url(): string {
    return this.#url;
  }

  /** Whose page it is: one without a site of its own, such as a window that another page writes, is that page's. */
  get siteAddress(): string {
    if (URL.parse(this.#url)?.host) return this.#url;
    const { origin = '' } = this.#page?.state ?? {};
    return URL.canParse(origin) ? `${origin}/` : (this.openedFrom?.siteAddress ?? this.#url);
  }

  get title(): string {
    return this.#title;
  }

  get icon(): string | null {
    return this.#icon;
  }

  get page(): WebPage | null {
    return this.#page;
  }

  get failure(): string | null {
    return this.#isLeaving ? null : this.#failure;
  }

  /** What the person has typed here would be gone with the page. */
  get typedIn(): boolean {
    return this.#typedIn;
  }

  /** No document has ever arrived but the blank one with which a window may begin, and nobody has done anything there. */
  get isEmpty(): boolean {
    return this.#isEmpty;
  }

  /** How its document was asked for, in capitals. */
  get method(): string {
    return this.#method;
  }

  get refusedCertificate() {
    return this.#refusedCertificate;
  }

  /** As it may lie on the disk; null for what can't be opened again later. */
  get stored(): StoredTab | null {
    if (this.#stored === undefined) {
      const { id, openedBy, presetSite, hand } = this;
      const record = {
        ...{ id, url: this.#url, title: this.#title, openedBy, presetSite, favicon: this.#icon ?? undefined },
        ...{ steered: hand.steered || undefined, personSite: hand.personSite ?? undefined },
        ...(this.#asked !== null && { url: this.#asked, title: '', favicon: undefined }),
      };
      this.#stored = isRestorableUrl(withoutLogin(record.url)) ? withoutSecrets(record) : null;
    }
    return this.#stored;
  }

  describe(
    known: Pick<BrowserTab, 'icon' | 'certificateUntrusted' | 'agentWorking' | 'agentWaits' | 'handover'>,
  ): BrowserTab {
    const shownAsked = this.#shownAsked;
    return {
      id: this.id,
      // Longer ones are shown by their beginning; the page keeps its own.
      url: cutText(withoutLogin(this.#url), MAX_TYPED_LENGTH),
      ...(shownAsked !== null && { asked: cutText(withoutLogin(shownAsked), MAX_TYPED_LENGTH) }),
      title: this.#title,
      favicon: this.#icon,
      ...known,
      loading: this.#page?.state.loading ?? false,
      canGoBack: this.canGo('back'),
      canGoForward: this.canGo('forward'),
      openedBy: this.openedBy,
      ...(this.presetSite !== undefined && { presetSite: this.presetSite }),
      asleep: this.#page === null,
      failure: this.#failure,
      ...(this.#failure !== null && this.#schemeAddedTo === this.#url && { schemeAdded: true }),
      certificateUntrusted: known.certificateUntrusted || (this.#failure?.startsWith('ERR_CERT_') ?? false),
      blocked: this.#blocked,
    };
  }

  load(address: string, schemeAdded = false): void {
    if (schemeAdded) this.#schemeAddedTo = address;
    // The address of a page that is there stays until the new one has come.
    if (this.#url === '') this.#url = address;
    this.#asked = address === this.#url ? null : address;
    this.#isAskedShown = true;
    this.#stored = undefined;
    this.#isLeaving = true;
    this.dialogs.forget();
    this.#wake().load(address);
    this.#host.onChanged(this);
  }

  /** Loads what it showed before it fell asleep. */
  wake(): void {
    this.#wake().load(this.#url);
  }

  /** Takes over a page that another one has opened, and has sent to this address. */
  adopt(page: WebPage, address: string): void {
    this.#asked = address === this.#url ? null : address;
    this.#hold(page);
  }

  /** Ends its page, and keeps what it takes to load it again. */
  sleep(): void {
    const page = this.#page;
    this.#forgetPage();
    page?.close();
  }

  show(view: WebView | null): void {
    const isSame = (['width', 'height', 'scale'] as const).every((side) => this.#view?.[side] === view?.[side]);
    if (isSame) return;
    const comesToSight = this.#view === null;
    this.#view = view;
    this.#page?.show(view);
    if (!comesToSight || !this.#blocked || !this.#isBlockedUnseen) return;
    // The notice lasts a moment only.
    this.#isBlockedUnseen = false;
    this.#blocked = { ...this.#blocked, at: Date.now() };
    this.#host.onChanged(this, 'looks');
  }

  /** The agent takes it elsewhere, or is about to act there. */
  steer(): void {
    this.hand.agentLeads();
    this.#isEmpty = false;
    this.#stored = undefined;
  }

  /** False when there is nothing to go to. */
  canGo(action: 'back' | 'forward'): boolean {
    const { canGoBack = false, canGoForward = false } = this.#page?.state ?? {};
    const hasPageBehind = this.#pageBehindRefusal !== null;
    return action === 'back' ? canGoBack || hasPageBehind : canGoForward && !hasPageBehind;
  }

  navigate(action: NavigateAction): void {
    if (action === 'back' && this.#pageBehindRefusal) this.#returnFromRefusal();
    else if (action === 'back') this.#page?.goBack();
    else if (action === 'forward') this.#page?.goForward();
    else if (this.#asked !== null && (this.#isAskedShown || !this.#hasDocument)) this.load(this.#asked);
    else if (this.#page && this.failure === null) {
      this.dialogs.forget();
      this.#page.reload({ fresh: action === 'reload-fresh' });
    } else if (this.#url !== '') this.load(this.#url);
  }

  /** While nobody sees it, it lives on at this size. */
  keepAwake(view: WebView | null): void {
    if (this.#awake?.width === view?.width && this.#awake?.height === view?.height) return;
    this.#awake = view;
    this.#page?.keepAwake(view);
  }

  input(inputs: readonly WebInput[]): void {
    for (const input of inputs) this.#page?.input(input);
  }

  async nextFrame(after: number, signal: AbortSignal): Promise<WebFrame | null> {
    return this.#page?.nextFrame(after, signal) ?? null;
  }

  async capture(): Promise<{ readonly image: string; readonly width: number; readonly height: number } | null> {
    // A page that nobody sees has an old picture at most.
    if (!this.#page || !this.#view) return null;
    const { width, height } = this.#view;
    const { base64 } = await this.#page.capture(SNAPSHOT_QUALITY);
    return base64 === '' ? null : { image: `data:image/jpeg;base64,${base64}`, width, height };
  }

  refuseCertificate(certificate: { readonly host: string; readonly fingerprint: string }): void {
    this.#refusedCertificate = certificate;
  }

  /** True the first time that it is asked of a document. */
  isNews(what: string): boolean {
    if (this.#announced.has(what)) return false;
    this.#announced.add(what);
    return true;
  }

  /** Tells the person what the site was refused, once a document; false when they know. */
  block(permission: string): boolean {
    if (!this.isNews(permission)) return false;
    this.#blocked = { permission, at: Date.now() };
    this.#isBlockedUnseen = this.#view === null;
    this.#host.onChanged(this);
    return true;
  }

  get #hasDocument(): boolean {
    return !['', BLANK].includes(this.#page?.state.address ?? '');
  }

  /** What is on its way, where the person sees that in the place of the page's address. Nothing vouches for it yet. */
  get #shownAsked(): string | null {
    if (this.#asked !== null) return this.#isAskedShown ? this.#asked : null;
    return this.#page?.state.loading && !this.#hasDocument && this.#url !== BLANK ? this.#url : null;
  }

  #wake(): WebPage {
    const page = this.#page ?? this.#host.openPage();
    if (!this.#page) this.#hold(page);
    return page;
  }

  #hold(page: WebPage): void {
    this.#page = page;
    this.#stopFollowing = page.onEvent((event) => this.#follow(event));
  }

  #follow(event: WebPageEvent): void {
    switch (event.kind) {
      case 'touched':
        this.calls.touched();
        this.hand.touched(event.how);
        if (event.how !== 'wheel') {
          this.dialogs.bid();
          // They may have asked for another file, and are told when there is none.
          this.#announced.delete('download');
        }
        this.#isEmpty = false;
        this.#typedIn ||= event.how === 'key';
        if (event.how !== 'wheel' && this.#isAskedShown) {
          this.#isAskedShown = false;
          this.#host.onChanged(this, 'looks');
        }
        break;
      case 'permission-refused':
        this.block(BLOCKED_KINDS[event.permission] ?? 'other');
        break;
      case 'opened':
        this.#host.onOpened(this, event.page, event.address);
        break;
      case 'link':
        this.#host.onLink(this, event.address);
        break;
      case 'view':
        this.#host.onView(this, event.news);
        break;
      case 'hangs':
        this.sleep();
        this.load(event.next);
        break;
      case 'gone':
        if (event.closed) this.#host.onClosed(this);
        else this.#crash();
        break;
      case 'changed': {
        const hadTitle = this.#title !== '' && this.#asked === null;
        if (!this.#page?.state.loading) {
          // Where nothing has come of it, as of a file's address, all is as before.
          this.#asked = null;
          this.#isLeaving = false;
        }
        this.#takeState();
        this.#stored = undefined;
        this.#host.onChanged(this, hadTitle ? 'looks' : undefined);
        break;
      }
      case 'leaving':
      case 'arrived':
      case 'failed':
      case 'refused':
        this.#followLoad(event);
        this.#stored = undefined;
        this.#host.onChanged(this);
    }
  }

  #followLoad(event: LoadEvent): void {
    switch (event.kind) {
      case 'leaving':
        this.hand.leaving();
        this.#isLeaving = true;
        break;
      case 'arrived':
        if (!event.withinDocument) {
          this.#forgetDocument();
          this.#asked = null;
          this.#title = '';
          this.#method = event.method;
        }
        if (event.address !== BLANK) {
          this.hand.arrived(event.address, event);
          this.#isEmpty = false;
        }
        this.#isLeaving = false;
        this.#failure = null;
        this.#url = event.address;
        this.#takeState();
        break;
      case 'failed':
        this.#fail(event.address, event.error);
        break;
      case 'refused':
        this.#fail(event.address, REFUSALS[event.refusal]);
        break;
    }
  }

  /** A refused address took the place of no document: the one before is still there. */
  get #pageBehindRefusal(): WebPage | null {
    const address = this.#page?.state.address ?? '';
    return this.failure !== null && address !== '' && address !== this.#url ? this.#page : null;
  }

  #returnFromRefusal(): void {
    this.#url = this.#page?.state.address ?? this.#url;
    this.#failure = null;
    this.#stored = undefined;
    this.#takeState();
    this.#host.onChanged(this);
  }

  #takeState(): void {
    if (this.failure !== null) return;
    const { title = '', icon = null } = this.#page?.state ?? {};
    if (title !== '') this.#title = cutText(title, MAX_TITLE_LENGTH);
    this.#icon = icon !== null && isIconAddress(icon) ? icon : null;
  }

  #fail(address: string, error: string): void {
    this.#isLeaving = false;
    this.#asked = null;
    this.#failure = error.startsWith('ERR_') || error === REFUSALS.closed ? error : 'ERR_FAILED';
    if (address !== '' && !address.startsWith('data:')) this.#url = address;
    // They were another page's.
    this.#title = '';
    this.#icon = null;
    this.#blocked = null;
  }

  /** Nobody needs to hear of a page that they don't see: it loads again when it is shown. */
  #crash(): void {
    const seen = this.#view !== null;
    this.#forgetPage();
    if (seen) this.#failure = 'crashed';
    this.#host.onChanged(this);
  }

  #forgetPage(): void {
    if (this.#asked !== null) this.#takeUp(this.#asked);
    this.#stopFollowing();
    this.calls.closed();
    this.hand.pageEnded();
    this.#page = null;
    this.#view = null;
    this.#awake = null;
    this.#isLeaving = false;
    this.#failure = null;
    this.#forgetDocument();
    this.dialogs.forget();
  }

  /** It will go there when it wakes. */
  #takeUp(asked: string): void {
    this.#asked = null;
    this.#url = asked;
    this.#title = '';
    this.#icon = null;
    this.#stored = undefined;
  }

  #forgetDocument(): void {
    this.#typedIn = false;
    this.#blocked = null;
    this.#announced.clear();
  }
}
