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

/** What the sites of one tab have asked: from its second question on, a site can be silenced there. */
export class TabDialogs {
  readonly #sites = new Map<string, { silenced: boolean }>();

  async answer(dialog: WebDialog, address: string, ask: AskOnPage, signal: AbortSignal): Promise<boolean> {
    const site = siteName(dialog.origin ?? address);
    const known = this.#sites.get(site);
    if (known?.silenced) return false;
    const asked = known ?? { silenced: false };
    this.#sites.set(site, asked);
    const message = cutText(dialog.message, MAX_MESSAGE_LENGTH);
    const answer = await ask({ kind: dialog.kind, message, site, offerSilence: known !== undefined }, signal);
    if (answer.silence) asked.silenced = true;
    return answer.accepted;
  }

  forget(): void {
    this.#sites.clear();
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
    });
    return { accepted: chosen === 0, silence };
  };
}
