import type { CursorHooks } from '../../cursor/choreography/cursor-hooks.ts';
import type { FieldDescription, FieldSpec, MarkedElement } from '../commands/form-commands.ts';
import type { PageRuntime } from '../commands/page-commands.ts';

/** What the parts find of each other in a page. They look it up when they use it, so their order doesn't matter. */
export interface PageGlobals {
  readonly __orvanta: PageRuntime;
  readonly __orvantaSpirit: SpiritHub;
  readonly OrvantaForm: FormReading;
  readonly OrvantaSee: SeenElements;
  readonly __orvantaActs: true;
  readonly __orvantaPageGuard: SubmissionGuard;
}

/** The agent's cursor, as the part that asks for real input needs it. */
export interface SpiritHub {
  readonly hooks: CursorHooks;
  /** Makes the cursor's engine on first use. */
  engine(): SpiritEngine;
}

export interface SpiritEngine {
  nativeFailed: boolean;
  mainOff: boolean;
  /** The page's clock when the engine was made. */
  readonly t0: number;
}

/** The commands of the same names, for the other parts. */
export interface FormReading {
  /** The element of a mark; the frame around it where it stands in one. */
  byPax(mark: string): Element | null;
  paxinfo(marks?: readonly string[]): Record<string, FieldDescription>;
  outline(fields: readonly FieldSpec[]): string;
  pageMap(fields: readonly FieldSpec[], max?: number): string;
  primaryButton(dialog: string, exclude?: string): MarkedElement | null;
  shownNear(field: string, value: string): boolean;
  nearOption(field: string, value: string): MarkedElement | null;
  /** Whether nobody may read what stands in this field. */
  secret(element: Element): boolean;
}

export interface SeenElements {
  /** The element of a number that the model was told. */
  byRef(ref: string): Element | null;
  /** `exact` unless it is false. Null also when the best match is hidden. */
  textEl(spec: { readonly text: string; readonly exact?: boolean }): Element | null;
}

/** Stops forms that the agent's own input would send: that press is the person's. */
export interface SubmissionGuard {
  armed: boolean;
  /** On the page's clock: until then the person has the page. */
  personUntil: number;
  readonly documents: WeakSet<Document>;
}

const globals = globalThis as Partial<PageGlobals>;

export function pageGlobal<Name extends keyof PageGlobals>(name: Name): PageGlobals[Name] | undefined {
  return globals[name];
}

/** For the life of the document: whoever runs in the same world can't replace it. */
export function definePageGlobal<Name extends keyof PageGlobals>(name: Name, value: PageGlobals[Name]): void {
  Object.defineProperty(globalThis, name, { value });
}
