import type { HandoffNote, NativeInput } from '../../shared/cursor-step.ts';

/** What the cursor needs of the place it works in. Some come and go while it lives. */
export interface CursorHooks {
  /** Asks for real input; true when it was asked for. `onFail`: it will not come. */
  native?: ((input: NativeInput, onFail: () => void) => boolean) | undefined;
  /** Types by the field's own value setter; false where there is none. */
  mainType?: ((field: HTMLElement, text: string, replace: boolean) => boolean) | undefined;
  /** Where it has acted, or the person beside it. */
  readonly spiritAt?: (x: number, y: number) => void;
  readonly handoff?: (note: HandoffNote) => void;
  readonly byRef?: (ref: string) => Element | null;
  readonly byPax?: (mark: string) => Element | null;
  readonly textEl?: (spec: { readonly text: string; readonly exact?: boolean }) => Element | null;
  readonly nameOf?: (control: Element) => string;
  /** What a field, or the group of a choice, is called. */
  readonly fieldName?: (field: Element) => string;
  /** Also in components and frames. */
  readonly everywhere?: (selector: string) => Iterable<Element>;
  /** Each moment in which there is something to see or to do. */
  readonly frame?: () => void;
  /** Whether trusted input that arrives now is the person's. */
  readonly isPerson?: () => boolean;
}
