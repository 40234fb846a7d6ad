// `why`, `menuItems` and `menuOpen` wait for a caller.
import type { CursorStep } from '../../shared/cursor-step.ts';
import type { FieldSpec } from './form-commands.ts';
import type { PageCommand } from './page-command.ts';

type Plain<Answer> = PageCommand<Record<never, never>, Answer>;

/** What `table` answers where there is none. */
export const NO_TABLES = 'таблиц и сеток на странице нет';

/** How the scripts in a page read it. Texts are Russian and written for the model. */
export interface ReadingCommands {
  /** Numbers noted under another `doc` mean nothing any more. */
  readonly docKey: Plain<PageKey>;
  /** What is on the screen, in at most `max` characters. */
  readonly look: PageCommand<{ readonly fields?: readonly PageField[]; readonly max?: number }, string>;
  readonly links: PageCommand<{ readonly area?: string; readonly goal?: string }, string>;
  readonly find: PageCommand<
    { readonly text?: string; readonly kind?: string; readonly fields?: readonly PageField[] },
    /** `needFields`: a field may have matched; ask again with them. */
    { readonly text: string; readonly needFields: boolean }
  >;
  /** Makes marks of the targets that the model named. `doc`: the page whose numbers it knows, where it may have used some. */
  readonly targets: PageCommand<{ readonly steps: readonly CursorStep[]; readonly doc?: string | null }, ResolvedSteps>;
  /** The number of each field, by the marks of its elements. */
  readonly fieldIds: PageCommand<{ readonly keys: readonly (readonly string[])[] }, readonly (string | null)[]>;
  /** Marks what may be a field with `data-pfc`, also in components and frames: `cands` of all the `nodes` of the page. */
  readonly fieldCands: Plain<{ readonly nodes: number; readonly cands: number }>;
  /**
   * Marks with `data-pcand="?"` what only its listeners can tell to be pressable, and counts it. Write "y" or "n" there
   * before `look` and `links`.
   */
  readonly pcands: Plain<number>;
  readonly why: PageCommand<{ readonly selector: string }, string>;

  /** Remembers what the page shows, for "changes". */
  readonly baseline: Plain<PageKey>;
  /** What the page shows otherwise than at the baseline, which then moves on. */
  readonly changes: PageCommand<ChangesRequest, PageChanges>;
  /** Waits at most `cap` milliseconds, 8000 at most, for "окно", "адрес", "текст: …" or any change. */
  readonly watch: PageCommand<
    { readonly until?: string | { readonly text: string }; readonly cap?: number },
    WatchOutcome
  >;
  /** The watch that still waits gives up at once, as if its time were over. */
  readonly endWatch: Plain<null>;
  /** A table or grid by its number, from a row on; without a number the only one, or the list of them. */
  readonly table: PageCommand<
    {
      readonly n?: string;
      readonly from?: number | string;
      readonly rows?: number | string;
      /** "rows": the cells of a grid by their numbers. */
      readonly as?: string;
    },
    string
  >;
  /** The buttons that work on what the page shows; `menus`: those that open more. */
  readonly commands: Plain<{ readonly text: string; readonly menus: readonly PageMenu[] }>;
  /** What an open menu offers. */
  readonly menuItems: PageCommand<
    { readonly ref?: string },
    { readonly open: boolean; readonly items: readonly string[] }
  >;
  readonly menuOpen: PageCommand<{ readonly ref?: string }, boolean>;
  /** The text of the page in about `max` characters: its beginning, what answers a question, or a section from a block on. */
  readonly read: PageCommand<
    { readonly max?: number; readonly goal?: string; readonly section?: string; readonly from?: number },
    string
  >;
  /** Whether the page will probably load more when it is scrolled to its end. */
  readonly needsMore: Plain<boolean>;
  readonly contentType: Plain<string>;
}

export interface PageKey {
  readonly doc: string;
  readonly url: string;
}

export interface PageField extends FieldSpec {
  readonly label?: string;
  /** A search box. */
  readonly search?: boolean;
  /** It stands in a dialog. */
  readonly dlg?: boolean;
}

export interface ResolvedSteps {
  readonly steps: readonly CursorStep[];
  /** One a step; null where there is nothing to tell. */
  readonly lines: readonly (string | null)[];
  /** The first step that failed, by its place in the request. */
  readonly error: { readonly i: number; readonly why: string } | null;
}

export interface ChangesRequest {
  /** False: at once, not when the page has come to rest. */
  readonly wait?: boolean;
  /** Milliseconds that count as rest. */
  readonly quiet?: number;
  /** Most milliseconds to wait for it. */
  readonly cap?: number;
  readonly fields?: readonly Pick<FieldSpec, 'tag' | 'paxes'>[];
  readonly skipValues?: boolean;
  /** Leaves the baseline as it is. */
  readonly keep?: boolean;
}

export type PageChanges =
  | {
      readonly lines: readonly string[];
      /** Where there are no lines: what may be the reason. */
      readonly why: string;
      /** There are new fields: ask again with them. */
      readonly needFields: boolean;
      /** Nothing is going to come, either. */
      readonly isFinal?: boolean;
      /** It shows that it loads something, as it didn't at the last "baseline". */
      readonly loads: boolean;
      readonly page?: false;
    }
  /** This is another page. */
  | { readonly lines: readonly string[]; readonly page: true };

export type WatchKind = 'dlg' | 'url' | 'text' | 'any';

export type WatchOutcome = (PageChanges | { readonly lines: readonly string[]; readonly timeout: true }) & {
  /** How long it has taken. */
  readonly ms: number;
  readonly kind: WatchKind;
};

export interface PageMenu {
  readonly ref: string;
  readonly name: string;
}
