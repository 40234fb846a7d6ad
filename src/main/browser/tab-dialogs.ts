import type { Dialogs } from '../../platform/dialogs/dialogs.ts';
import type { WebDialog } from '../../platform/web/web-pages.ts';
import type { Window } from '../../platform/window.ts';
import { cutText } from '../../shared/cut-text.ts';
import { shownHost } from '../../shared/shown-host.ts';

const MAX_MESSAGE_LENGTH = 2000;
const OK = 'ОК';
const CANCEL = 'Отмена';
const SILENCE = 'Больше не показывать сообщения этого сайта';

interface DialogQuestion {
  readonly kind: WebDialog['kind'];
  readonly message: string;
  readonly site: string;
  readonly offerSilence: boolean;
}

interface DialogAnswer {
  readonly accepted: boolean;
  readonly silence: boolean;
}

export type AskOnPage = (question: DialogQuestion, signal: AbortSignal) => Promise<DialogAnswer>;

/**
 * What the pages of one tab have asked. A second question can be silenced: of the same site, or of any that comes before
 * the person has done anything there, for a page may go from site to site to ask again.
 */
export class TabDialogs {
  readonly #asked = new Set<string>();
  readonly #silenced = new Set<string>();
  #isUnbidden = false;
  #isSilent = false;

  async answer(dialog: WebDialog, address: string, ask: AskOnPage, signal: AbortSignal): Promise<boolean> {
    const site = siteName(dialog.origin ?? address);
    if (this.#isSilent || this.#silenced.has(site)) return false;
    const offerSilence = this.#isUnbidden || this.#asked.has(site);
    this.#isUnbidden = true;
    this.#asked.add(site);
    const message = cutText(dialog.message, MAX_MESSAGE_LENGTH);
    const answer = await ask({ kind: dialog.kind, message, site, offerSilence }, signal);
    if (answer.silence) {
      this.#silenced.add(site);
      this.#isSilent = true;
    }
    return answer.accepted;
  }

  /** Somebody does something in the page: what it asks next may come of that. */
  bid(): void {
    this.#isUnbidden = false;
    this.#isSilent = false;
  }

  /** Somebody loads a page, be it the same one anew, and may need what it asks. */
  forget(): void {
    this.bid();
    this.#asked.clear();
    this.#silenced.clear();
  }
}

const siteName = (address: string) => (URL.canParse(address) && shownHost(new URL(address).host)) || address;

/** Asks over the window, which says whose words these are. */
export function askInWindow(dialogs: Dialogs, window: () => Window | null): AskOnPage {
  return async ({ kind, message, site, offerSilence }, signal) => {
    const owner = window();
    if (!owner) return { accepted: false, silence: false };
    let silence = false;
    const checkbox = {
      label: SILENCE,
      onAnswer(checked: boolean) {
        silence = checked;
      },
    };
    const chosen = await dialogs.message({
      kind: 'info',
      title: 'Orvanta',
      message: `Сайт ${site} пишет`,
      detail: message,
      buttons: kind === 'confirm' ? [OK, CANCEL] : [OK],
      defaultButton: 0,
      cancelButton: kind === 'confirm' ? 1 : 0,
      ...(offerSilence && { checkbox }),
      signal,
      window: owner,
      unexpected: true,
    });
    return { accepted: chosen === 0, silence };
  };
}
