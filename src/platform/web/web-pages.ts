import type { Dispose } from '../listeners.ts';
import type { WebInput, WebViewNews } from '../messages/web-view.ts';
import type { PageScripts, PageTools } from './page-tools.ts';

/** Web pages that are painted into pages of the program. They reach neither this machine nor the program. */
export interface WebPages {
  /** Nothing runs before its first page. */
  openBrowser(options: WebBrowserOptions): WebBrowser;
  /** Where connections to the host of the address would go. */
  reach(address: string): Promise<WebReach>;
}

export interface WebReach {
  /** Every one of the host's; empty when no name server knows it. */
  readonly addresses: readonly string[];
  /** The system names a proxy for it, which may know more names. */
  readonly byProxy: boolean;
}

export interface WebBrowserOptions {
  /** The folder with cookies and all else that sites store; no other browser works in it at the same time. */
  readonly profile: string;
  /** Those that sites are asked to speak, the preferred first. */
  readonly languages: readonly string[];
  readonly guard: WebGuard;
}

/** One process with a profile of its own. When it dies, its pages are gone, and the next one starts it anew. */
export interface WebBrowser {
  /** An empty page, which is there at once; what is asked of it waits until Chromium has it. */
  openPage(): WebPage;
  /** Behind the same fences as the pages. Null when nothing answers, or no page is open. */
  read(address: string, limits: WebFileLimits): Promise<WebFile | null>;
  /** Signs out everywhere. All pages are gone afterwards. */
  forgetSites(): Promise<void>;
  /** Ends the process once it has written its cookies. */
  end(): Promise<void>;
}

export interface WebFileLimits {
  /** As the person whom the site knows by its cookies. */
  readonly signedIn?: boolean;
  readonly maxBytes: number;
  readonly timeoutMs: number;
  readonly signal?: AbortSignal;
}

export interface WebFile {
  readonly status: number;
  readonly contentType: string;
  /** Null when there are more than asked for. */
  readonly bytes: Uint8Array | null;
}

export interface WebRequest {
  readonly address: string;
  /** In capitals. */
  readonly method: string;
  /** What asks for it, by the protocol's names: "Document", "XHR", "Fetch", "Ping", "Other". */
  readonly type: string;
  readonly mainFrame: boolean;
  /** Null for what belongs to no page that is open, such as a service worker. */
  readonly page: WebPage | null;
  /** The page or worker that sends it, as far as it names itself: its address, or to another site its origin. */
  readonly sender?: string | undefined;
}

export type WebRefusal = 'closed' | 'unresolved';

/** Decides what pages may do. */
export interface WebGuard {
  /**
   * Null lets the request go. Asked for each address that the program loads, and while it judges data for all documents and
   * what scripts send, at every redirect.
   */
  refusalOf(request: WebRequest): Promise<WebRefusal | 'stopped' | null>;
  /** Looked at after each event of a page. Meanwhile no page can send more than some 100 MB at once. */
  judgesData(): boolean;
  /** Whether a connection may go to this IP address. Asked for every connection, after names are looked up. */
  mayConnect(ip: string): boolean;
  /** A connection was refused after all: its name led elsewhere than before. */
  onConnectionRefused(host: string): void;
  /** `background`: the person wants to stay where they are. */
  mayOpenWindow(opener: WebPage, window: { readonly address: string; readonly background: boolean }): boolean;
  /** The signal tells that the page no longer waits. */
  answerDialog(page: WebPage, dialog: WebDialog, signal: AbortSignal): Promise<boolean>;
  /** Paths; null when the person cancels. */
  chooseFiles(page: WebPage, request: WebFileRequest): Promise<readonly string[] | null>;
  trustsCertificate(page: WebPage, certificate: WebCertificate): boolean;
  /** It has begun, into a private folder. `cancel` refuses it. */
  onDownload(download: WebDownload): void;
}

export interface WebDialog {
  readonly kind: 'alert' | 'confirm';
  readonly message: string;
  /** Null where the frame has none. */
  readonly origin: string | null;
}

export interface WebFileRequest {
  readonly pick: 'file' | 'files' | 'folder';
  /** Endings without a dot and kinds such as "image/*", as the page lists them; empty takes all. */
  readonly accept: readonly string[];
}

export interface WebCertificate {
  readonly host: string;
  /** SHA-256 in capitals, as hexadecimal pairs. */
  readonly fingerprint: string;
  /** Such as "ERR_CERT_AUTHORITY_INVALID". */
  readonly error: string;
  readonly mainFrame: boolean;
}

export interface WebDownload {
  readonly page: WebPage | null;
  readonly address: string;
  /** As the site proposes it: not safe as a file's name yet. */
  readonly name: string;
  /** The path of the whole file, which whoever takes it moves or deletes; fails when it didn't arrive. */
  readonly file: Promise<string>;
  /** Nothing is left of it. */
  cancel(): void;
}

export interface WebPageState {
  readonly address: string;
  /** Of the document, also where its address names none: a blank one belongs to the page that writes it. Else "null". */
  readonly origin: string;
  readonly title: string;
  readonly icon: string | null;
  readonly loading: boolean;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
}

/** How a page is seen. */
export interface WebView {
  /** In page pixels. */
  readonly width: number;
  readonly height: number;
  /** Device pixels to a page pixel; those of the program's display when it began, unless said otherwise. */
  readonly scale?: number;
}

export interface WebFrame {
  readonly number: number;
  readonly contentType: 'image/jpeg' | 'image/png';
  readonly base64: string;
}

export interface WebPage {
  /** As it is known now, without a question to another process. */
  readonly state: WebPageState;
  readonly gone: boolean;
  load(address: string): void;
  reload(options?: { readonly fresh: boolean }): void;
  goBack(): void;
  goForward(): void;
  /** Null hides the page, which then knows that it isn't seen. */
  show(view: WebView | null): void;
  /** While it is hidden, the page lives on as if somebody saw it at this size; null lets it rest. */
  keepAwake(view: WebView | null): void;
  /** Settles when there is a newer frame than that; null when the page is gone or the signal says that nobody waits. */
  nextFrame(after: number, signal: AbortSignal): Promise<WebFrame | null>;
  input(input: WebInput): void;
  /** A JPEG picture of what is seen; fails when the page hangs. */
  capture(quality: number): Promise<WebFrame>;
  /** Settles once the browser asks the guard about every kind of request that it now wants to judge. */
  guarded(): Promise<void>;
  /** Asked for once in the life of a page. */
  openTools(scripts: PageScripts): PageTools;
  /** Ends also a page that hangs. It can't object. */
  close(): void;
  onEvent(listener: (event: WebPageEvent) => void): Dispose;
}

export type WebPageEvent =
  /** Something of `state` is another than before. */
  | { readonly kind: 'changed' }
  /** The main frame leaves its document. */
  | { readonly kind: 'leaving'; readonly address: string }
  | {
      readonly kind: 'arrived';
      readonly address: string;
      /** The document stayed. */
      readonly withinDocument: boolean;
      /** How the document was asked for, in capitals. */
      readonly method: string;
    }
  /** Of the main frame. Such as "ERR_NAME_NOT_RESOLVED"; a load that another one replaced has not failed. */
  | { readonly kind: 'failed'; readonly address: string; readonly error: string }
  | { readonly kind: 'refused'; readonly address: string; readonly refusal: WebRefusal }
  /** The document answers nothing, and holds up the next one that was asked for: only another page can show that. */
  | { readonly kind: 'hangs'; readonly next: string }
  /** What the person did here. */
  | { readonly kind: 'touched'; readonly how: 'press' | 'key' | 'wheel' }
  /** A new page that it has opened and can talk to. */
  | { readonly kind: 'opened'; readonly page: WebPage; readonly address: string }
  /** A link that the person wants in a page behind this one. */
  | { readonly kind: 'link'; readonly address: string }
  /** By the names of the web's Permissions API, "prompt" for a question that only headless Chromium can't show. */
  | { readonly kind: 'permission-refused'; readonly permission: string }
  | { readonly kind: 'view'; readonly news: WebViewNews }
  /** `closed`: by its own script. Else its process has ended. */
  | { readonly kind: 'gone'; readonly closed: boolean };
