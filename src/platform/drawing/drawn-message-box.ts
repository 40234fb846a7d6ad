export interface DrawnMessageBox {
  readonly kind: 'info' | 'warning' | 'error' | 'question';
  readonly message: string;
  readonly detail: string;
  readonly buttons: readonly string[];
  readonly defaultButton: number;
  readonly cancelButton: number;
  /** The label of a box to tick; empty for none. */
  readonly checkbox: string;
  /** Keys that come one after the other since before it was seen are meant for something else. */
  readonly unexpected: boolean;
}

export interface MessageBoxAnswer {
  readonly button: number;
  readonly checked: boolean;
}

/** A message box in a page. */
export interface OpenMessageBox {
  answer(): Promise<MessageBoxAnswer>;
  /** As Escape would. */
  cancel(): void;
}
