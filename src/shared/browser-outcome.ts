/** What has come of a call of the browser's tools, named as it matters to the person. The interface has words for each. */
export type BrowserOutcome =
  /** What was asked for: the tool's own words say it. */
  | 'done'
  /** The agent pressed, typed or filled in; the answer names what came first. */
  | 'acted'
  /** The same, and it led to another page. */
  | 'moved-on'
  | 'went-back'

  // The person's turn, or their word.
  /** A button waits for them. */
  | 'handed-over'
  /** The one that was to wait for them couldn't be found. */
  | 'not-handed-over'
  /** After the agent's act the page wanted to send something, which only they may do. */
  | 'left-to-person'
  /** A dialog of the page is open. */
  | 'page-asks'
  /** They have pressed the button that waited for them, or taken back what was filled in. */
  | 'person-decided'
  | 'person-undecided'
  /** It would have waited for their decision, but no button waits for one. */
  | 'nothing-handed-over'
  /** The button that waited for them has gone, or its page. */
  | 'handover-gone'
  | 'taken-over'
  | 'turn-stopped'
  | 'consent-needed'
  /** It was done and led to a site where they don't want the agent. */
  | 'site-refused'

  // There was nothing to do or to find.
  | 'nowhere-back'
  | 'nowhere-forward'
  /** The page is the answer to a form, and reloading it would send that once more. */
  | 'would-send-again'
  | 'nothing-filled'
  /** Nothing was filled in: the fields are marked for the person. */
  | 'fields-left'
  | 'nothing-came'
  | 'no-fields'
  | 'no-tables'

  // The agent was mistaken, and nothing was done.
  | 'misworded-call'
  | 'bad-address'
  | 'no-such-tab'
  | 'no-such-table'
  | 'no-such-field'
  /** It meant another page than the one that is there. */
  | 'other-page'

  // Something was in the way.
  /** It went wrong on the way; the answer says where. */
  | 'broken-off'
  /** The tab has gone to a site that the person hadn't agreed to. */
  | 'site-left'
  | 'no-page'
  | 'page-not-loaded'
  | 'page-not-read'
  | 'page-silent'
  | 'address-closed'
  | 'no-picture'
  | 'tab-closed'
  | 'tab-unloaded'
  | 'too-many-tabs'
  /** The disk didn't take what has to be noted before a page is read. */
  | 'not-recorded'
  | 'browser-unavailable';
