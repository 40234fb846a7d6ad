/** An item as the page shows it: everything that needs a decision has been decided. */
export type DrawnItem =
  | { readonly kind: 'separator' }
  | {
      readonly kind: 'submenu';
      readonly label: string;
      readonly disabled: boolean;
      readonly items: readonly DrawnItem[];
    }
  | {
      readonly kind: 'item' | 'radio';
      /** Answered when the item is chosen. */
      readonly number: number;
      readonly label: string;
      readonly disabled: boolean;
      readonly checked: boolean;
      /** The accelerator as this system writes it. */
      readonly keys: string;
    };

/** In page pixels. */
export interface Point {
  readonly x: number;
  readonly y: number;
}
