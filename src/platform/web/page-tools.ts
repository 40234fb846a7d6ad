import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';
import type { WebInput } from '../messages/web-view.ts';

/** All that tools may ask Chromium about a page beyond what their scripts find there. */
export type ToolCommands = Pick<
  ProtocolMapping.Commands,
  | 'Accessibility.enable'
  | 'Accessibility.getFullAXTree'
  | 'Accessibility.getPartialAXTree'
  | 'DOM.getDocument'
  | 'DOM.querySelectorAll'
  | 'DOM.performSearch'
  | 'DOM.getSearchResults'
  | 'DOM.discardSearchResults'
  | 'DOM.describeNode'
  | 'DOM.setAttributeValue'
  | 'DOM.pushNodesByBackendIdsToFrontend'
>;

export type SendToolCommand = <Method extends keyof ToolCommands>(
  method: Method,
  ...params: ToolCommands[Method]['paramsType']
) => Promise<ToolCommands[Method]['returnType']>;

/** What tools bring into a page. */
export interface PageScripts {
  /** The name of the world in which they live, unseen by the site. */
  readonly world: string;
  /** Run in every frame as its document begins, and in those that are there. */
  readonly source: string;
  /** The function by which they tell something. */
  readonly binding: string;
  onTold(text: string): void;
}

/** Runs code in the world of the tools, and gives its plain data back. */
export type RunInFrame = (expression: string, timeoutMs?: number) => Promise<unknown>;

export interface ToolPicture {
  readonly jpeg: Uint8Array;
  readonly width: number;
  readonly height: number;
  /** What it shows, in the page's own pixels. */
  readonly viewport: { readonly width: number; readonly height: number };
}

/** What a hand does in a page. */
export type ToolInput =
  | Extract<WebInput, { kind: 'pointer' | 'text' }>
  /** `commands`: what an editor does at this press, such as "selectAll". */
  | (Extract<WebInput, { kind: 'key' }> & { readonly commands?: readonly string[] });

/** For tools that work in a page beside the person. A page that hangs, or asks its person something, answers nothing. */
export interface PageTools {
  /** In the main frame. */
  readonly run: RunInFrame;
  /** In every frame, those of other sites too, the main one first. */
  frames(timeoutMs?: number): Promise<readonly RunInFrame[]>;
  /** The ids of those that share a process with the main frame, which comes first. */
  frameIds(): Promise<readonly string[]>;
  readonly send: SendToolCommand;
  hearsClicks(nodeId: number): Promise<boolean>;
  /** What the page's scripts have asked for and not got yet, kept up to date until `rest`: of what was sent since the first call. */
  openRequests(): Promise<ReadonlySet<string>>;
  /** To the page no other than a person's, though nobody is told of a touch. Settles when the page has taken it. */
  input(input: ToolInput): Promise<void>;
  /**
   * Each press and each key of the person waits for this before it reaches the page, but not long where the page hangs;
   * null ends it.
   */
  beforePerson(work: (() => Promise<unknown>) | null): void;
  /** What is or would be seen. */
  capture(options: { readonly quality: number; readonly maxWidth: number }): Promise<ToolPicture>;
  /** Nobody works there for now: what they have switched on costs the page nothing any more. */
  rest(): void;
  /** Until the returned function is called, the person goes on seeing what they see now. */
  holdPicture(): () => void;
}

/** The page didn't answer in time. */
export class PageTimedOut extends Error {
  constructor() {
    super('The page did not answer in time');
    this.name = 'PageTimedOut';
  }
}
