// `pageMap` waits for a caller.
import type { PageCommand } from './page-command.ts';

/** What the scripts in a page know of its forms. A mark names an element: the value of its `data-pax`. */
export interface FormCommands {
  /** By mark; without `ids` all marked elements. */
  readonly paxinfo: PageCommand<{ readonly ids?: readonly string[] }, Readonly<Record<string, FieldDescription>>>;
  readonly outline: PageCommand<{ readonly fields: readonly FieldSpec[] }, string>;
  readonly pageMap: PageCommand<{ readonly fields: readonly FieldSpec[]; readonly max?: number }, string>;
  /** The main button of a dialog. */
  readonly primaryButton: PageCommand<{ readonly pax: string; readonly exclude?: string }, MarkedElement | null>;
  readonly shownNear: PageCommand<{ readonly pax: string; readonly val: string }, boolean>;
  /** The option that appeared near a field. */
  readonly nearOption: PageCommand<{ readonly pax: string; readonly val: string }, MarkedElement | null>;
  /** What the page offers at a field now, by its looks: many such lists have no roles. */
  readonly suggestions: PageCommand<{ readonly pax: string }, readonly Suggestion[]>;
}

export interface MarkedElement {
  readonly pax: string;
}

export interface Suggestion extends MarkedElement {
  readonly text: string;
}

/** A field as the main process names it to the model. */
export interface FieldSpec {
  readonly id: string;
  /** Its line, shown as it is. */
  readonly tag: string;
  readonly paxes: readonly string[];
  /** The names of its options. */
  readonly opts: readonly string[] | null;
}

/** What a person sees of a field and around it. For one inside a frame, places and texts are those of the frame. */
export interface FieldDescription {
  readonly tag: string;
  readonly type: string;
  readonly nameAttr: string;
  /** Its `autocomplete`. */
  readonly ac: string;
  readonly visible: boolean;
  readonly inView: boolean;
  readonly readOnly: boolean;
  readonly editable: boolean;
  /** "•••" for a secret. */
  readonly value: string;
  readonly secret: boolean;
  readonly min: string;
  readonly max: string;
  readonly text: string;
  readonly choices: readonly string[] | null;
  readonly placeholder: string;
  /** From the top of the page, in its pixels. */
  readonly y: number;
  readonly section: string;
  /** One of several small buttons side by side. */
  readonly optionLike: boolean;
  readonly label: string;
  /** The heading above it. */
  readonly title: string;
  readonly hint: string;
  readonly ctx: { readonly before: readonly string[]; readonly after: string };
  readonly legend: string;
}
