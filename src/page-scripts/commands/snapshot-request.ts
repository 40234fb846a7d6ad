export interface TextRequest {
  readonly text: true;
  readonly maxChars: number;
  /** Stands in place of whatever is secret. */
  readonly redacted: string;
}

export interface OutlineRequest {
  /** "full": the whole page; otherwise two screens of it. */
  readonly mode: string;
  readonly offset: number;
  readonly maxChars: number;
  readonly includeUrls: boolean;
  /** Only this element and what it holds. */
  readonly ref: string | null;
  /** Stands in place of whatever is secret. */
  readonly redacted: string;
  /** Also tells of each element that can be aimed at. */
  readonly targets?: boolean;
  /** No element gets a lower number: none that was told before this page came. */
  readonly refFloor: number;
}

export interface OutlineTarget {
  readonly ref: string;
  readonly role: string;
  readonly name: string;
  readonly secret: boolean;
  readonly focused: boolean;
  readonly origin: string;
  /** The name is the placeholder alone. */
  readonly weakName?: true;
  /** What stands left of a field without a label. */
  readonly caption?: string;
}

export type PageSnapshot = { readonly url: string } & (
  | { readonly kind: 'pdf' }
  | { readonly kind: 'text'; readonly text: string; readonly source: string }
  | { readonly kind: 'stale-ref'; readonly ref: string }
  | {
      readonly kind: 'snapshot';
      readonly text: string;
      readonly truncated: boolean;
      readonly refCounter: number;
      readonly targets?: readonly OutlineTarget[];
      readonly viewport: {
        readonly width: number;
        readonly height: number;
        readonly scrollY: number;
        readonly documentHeight: number;
      };
    }
);
