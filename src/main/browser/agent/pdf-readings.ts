/*
 * Gets the text of a PDF shown in a page by downloading its address again and handing the bytes to
 * a converter. Callers that ask about the same document in the same page wait on one shared
 * promise, each under its own signal. The shared work has a separate abort controller, so one
 * caller giving up doesn't end it for the others. A successful text stays with the page until
 * another address is read there, while a failed one is dropped so that the next call starts
 * afresh.
 */
import { DOCUMENT_MAX_BYTES, DOCUMENT_READ_TIMEOUT_MS } from '../../../contract/file-limits.ts';
import type { WebBrowser, WebPage } from '../../../platform/web/web-pages.ts';
import { type Result, refusal } from '../../../shared/result.ts';
import { withoutFragment } from '../../../shared/web-address.ts';
import { unlessStopped } from './stop-errors.ts';

const PDF_MIME = 'application/pdf';
/**
 * The converter gets this fixed name, whatever the address says.
 */
const PDF_FILENAME = 'document.pdf';

const ADVICE =
  'Ask the person to download it from the browser panel and attach it to a regular chat: a temporary chat takes no files.';
const NO_WEB_ADDRESS = 'the tab did not open it from a web address, so it cannot be fetched again.';
const FROM_A_FORM =
  'the page got it by sending a form, and asking its address again would not return the same document.';
const UNREACHABLE = 'it could not be downloaded again from its address.';
const ONE_TIME = 'A page sent after a form or opened by a one-time link cannot be fetched twice.';
const TOO_LARGE = 'Файл слишком большой.';

export interface PdfSource {
  readonly read: WebBrowser['read'];
  /** Makes Markdown of a document, and keeps nothing of it. */
  readonly convert: (bytes: Uint8Array, filename: string, signal: AbortSignal) => Promise<Result<string>>;
}

interface PdfDocument {
  readonly url: string;
  /** How the tab asked for it. */
  readonly method: string;
}

interface Reading {
  /**
   * Without the fragment, as this is what later requests are compared with.
   */
  readonly url: string;
  readonly text: Promise<Result<string>>;
  readonly stop: AbortController;
  /**
   * Callers awaiting the text right now; a finished reading can stay stored with 0.
   */
  waiting: number;
}

/** Chromium shows a PDF without telling its text: it is fetched once more, and read by the server. */
export class PdfReadings {
  readonly #source: PdfSource;
  /** Whoever asks again while a page shows the same document shares the first reading. */
  readonly #readings = new WeakMap<WebPage, Reading>();

  constructor(source: PdfSource) {
    this.#source = source;
  }

  /** The reason of a refusal is for the model. */
  async read(page: WebPage, document: PdfDocument, signal: AbortSignal): Promise<Result<string>> {
    const reading = this.#join(page, document);
    reading.waiting += 1;
    try {
      const text = await unlessStopped(reading.text, signal);
      // A refusal arrives as a value and not as an exception, so it has to be dropped here or it
      // would be handed out again.
      if (!text.ok) this.#leave(page, reading);
      return text;
    } catch (error) {
      // The count still includes this caller, because the finally block runs later. With two
      // waiting, the first to stop sees 2 and leaves the work running; the second sees 1 and
      // aborts it.
      if (reading.waiting === 1) this.#leave(page, reading);
      throw error;
    } finally {
      reading.waiting -= 1;
    }
  }

  #join(page: WebPage, { url: address, method }: PdfDocument): Reading {
    // 'a.pdf#page=2' and 'a.pdf#page=5' are one document, and share one reading.
    const url = withoutFragment(address);
    const known = this.#readings.get(page);
    if (known?.url === url) return known;
    // The page now shows another document, so the download or conversion of the former one is
    // called off.
    known?.stop.abort();
    const stop = new AbortController();
    const reading = { url, stop, waiting: 0, text: this.#begin({ url, method }, stop.signal) };
    this.#readings.set(page, reading);
    return reading;
  }

  #leave(page: WebPage, reading: Reading): void {
    reading.stop.abort();
    // A reading that was replaced may be left late, and must not remove its successor from the
    // map.
    if (this.#readings.get(page) === reading) this.#readings.delete(page);
  }

  async #begin({ url, method }: PdfDocument, signal: AbortSignal): Promise<Result<string>> {
    // This check and the next refuse before anything is requested: other schemes can't be fetched,
    // and repeating a form's address as a plain GET could bring something else.
    if (!/^https?:/.test(url)) return unread(NO_WEB_ADDRESS);
    if (method !== 'GET') return unread(FROM_A_FORM);
    const limits = { maxBytes: DOCUMENT_MAX_BYTES, timeoutMs: DOCUMENT_READ_TIMEOUT_MS, signedIn: true, signal };
    const file = await this.#source.read(url, limits);
    if (!file) return unread(UNREACHABLE);
    const { status, contentType, bytes } = file;
    // Parameters and letter case don't count: 'Application/PDF; charset=binary' becomes
    // 'application/pdf'.
    const isPdf = contentType.replace(/;.*/s, '').trim().toLowerCase() === PDF_MIME;
    if (status !== 200 || !isPdf) {
      // A login page sent with status 200 is reported as another kind of content, a 404 by its
      // number.
      const what = status === 200 ? 'another kind of content' : `HTTP status ${status}`;
      return unread(`asking its address again returned ${what}, not the document. ${ONE_TIME}`);
    }
    // With the right status and type, missing bytes are taken to mean that the file went over
    // maxBytes.
    return bytes ? this.#source.convert(bytes, PDF_FILENAME, signal) : refusal(TOO_LARGE);
  }
}

/**
 * Adds the advice to download and attach the file; the refusal for size goes out without it.
 */
const unread = (why: string) => refusal(`${why} ${ADVICE}`);
