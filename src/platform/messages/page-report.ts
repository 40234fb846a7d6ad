/** What the guard in a page tells the main process. */
export type PageReport =
  | {
      readonly kind: 'key';
      readonly type: 'down' | 'up';
      readonly key: string;
      readonly code: string;
      readonly alt: boolean;
      readonly control: boolean;
      readonly meta: boolean;
      readonly shift: boolean;
      readonly repeat: boolean;
    }
  | {
      readonly kind: 'context-menu';
      readonly x: number;
      readonly y: number;
      readonly editable: boolean;
      readonly selection: boolean;
    }
  /** To an address that needs no request, such as mailto:. The guard has stopped it. */
  | { readonly kind: 'navigation'; readonly address: string }
  | { readonly kind: 'new-window'; readonly address: string }
  | { readonly kind: 'refused'; readonly what: string; readonly address: string }
  /** Size, focus or visibility are others than before. */
  | { readonly kind: 'window'; readonly focused: boolean; readonly visible: boolean };
