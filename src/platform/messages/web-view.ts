/** A place in a web page, in its own pixels, from the upper left corner of what is seen of it. */
export interface ViewPoint {
  readonly x: number;
  readonly y: number;
}

export interface ViewBox extends ViewPoint {
  readonly width: number;
  readonly height: number;
}

export interface HeldKeys {
  readonly alt: boolean;
  readonly control: boolean;
  readonly meta: boolean;
  readonly shift: boolean;
}

/** What lies in a clipboard; an empty text is of a kind that isn't there. */
export interface Copied {
  readonly text: string;
  readonly html: string;
  /** A PNG file in base64. */
  readonly image: string | null;
}

/** What the person does in a web page that is painted into a page of the program. */
export type WebInput =
  | (ViewPoint &
      HeldKeys & {
        readonly kind: 'pointer';
        readonly type: 'down' | 'move' | 'up' | 'leave';
        /** As in the DOM. */
        readonly button: number;
        readonly buttons: number;
        /** 2 for the second press of a double click. */
        readonly clicks: number;
      })
  | (ViewPoint & HeldKeys & { readonly kind: 'wheel'; readonly deltaX: number; readonly deltaY: number })
  | (HeldKeys & {
      readonly kind: 'key';
      readonly type: 'down' | 'up';
      readonly key: string;
      readonly code: string;
      readonly keyCode: number;
      readonly location: number;
      readonly repeat: boolean;
    })
  /** Text that isn't finished yet: accents and other input methods. Empty text cancels it. */
  | { readonly kind: 'composition'; readonly text: string; readonly start: number; readonly end: number }
  /** Text that no single key writes: a finished composition, an emoji picked from the system's list. */
  | { readonly kind: 'text'; readonly text: string }
  /** What lay in the system's clipboard as the person pasted. */
  | ({ readonly kind: 'paste' } & Copied)
  /** Files of this machine, by their paths, carried over the page. */
  | (ViewPoint & {
      readonly kind: 'files';
      readonly type: 'enter' | 'over' | 'leave' | 'drop';
      readonly paths: readonly string[];
    })
  | { readonly kind: 'focus'; readonly focused: boolean }
  /** What the person chose in a control that the program drew for the page. Null leaves it as it is. */
  | { readonly kind: 'control'; readonly id: number; readonly value: string | null }
  /** The one under the last right click. */
  | { readonly kind: 'copy-picture' };

interface ControlPlace {
  readonly id: number;
  readonly box: ViewBox;
}

/** A field whose list or picker headless Chromium shows to nobody: whoever paints the page draws it. */
export type WebControl = ControlPlace &
  (
    | {
        readonly type: 'list';
        readonly value: string;
        readonly options: readonly {
          readonly value: string;
          readonly label: string;
          readonly group: string | null;
          readonly disabled: boolean;
        }[];
      }
    | {
        readonly type: 'date' | 'time' | 'datetime-local' | 'month' | 'week' | 'color';
        readonly value: string;
        readonly min: string;
        readonly max: string;
        readonly step: string;
      }
    /** They follow what is typed; the page keeps the keyboard. */
    | {
        readonly type: 'suggestions';
        readonly options: readonly { readonly value: string; readonly label: string }[];
      }
  );

/** What whoever paints the page must show beside its frames. */
export type WebViewNews =
  /** As in CSS. */
  | { readonly kind: 'pointer-shape'; readonly shape: string }
  | (ViewPoint & { readonly kind: 'tooltip'; readonly text: string | null })
  | { readonly kind: 'control'; readonly control: WebControl | null }
  /** Where text would be written: the place of an input method's own window. */
  | { readonly kind: 'caret'; readonly box: ViewBox | null }
  /** A right click, or the menu key, that the site has left to the browser. */
  | (ViewPoint & {
      readonly kind: 'menu';
      readonly editable: boolean;
      readonly selection: boolean;
      readonly picture: boolean;
      /** Null where there is none. */
      readonly link: string | null;
    })
  /** Copied in the page, by keys or by a button of the site. */
  | ({ readonly kind: 'copied' } & Copied);
