/** The only way out of a page, given to its bridge script and to nobody else. */
export interface PageTransport {
  /** Settles with the answer, or fails with the handler's message. */
  request(channel: string, argument?: unknown): Promise<unknown>;
  send(channel: string, argument?: unknown): void;
  /** The listener gets each push; the returned function detaches exactly it. */
  subscribe(channel: string, listener: (payload: unknown) => void): () => void;
  /** The page's zoom as a factor, 1 at the natural size. */
  zoomFactor(): number;
}
