import type { BugReportKind } from '../../../contract/bug-reports.ts';
import { toast } from '../../kit/toast-store.ts';
import { bridge } from '../../page-bridge.ts';
import { createObservable, type Observable } from '../../state/observable.ts';
import { finishFirst } from '../../state/unfinished-work.ts';
import { encodeImages, type ImageRefusal, isEmptyReport, trimToLimit } from '../../wording/bug-report-wording.ts';
import { admitImages, type ReportImage } from './report-images.ts';
import { reportMessage, toastFor } from './report-message.ts';

interface ReportState {
  readonly kind: BugReportKind;
  readonly text: string;
  readonly images: readonly ReportImage[];
  /** Why pictures of the latest offer stayed out. */
  readonly refusals: readonly ImageRefusal[];
  /** The person tried to send a report with nothing in it. */
  readonly asked: boolean;
  /** `reading`: pictures are on their way into it. `sending`: nothing in it changes. */
  readonly phase: 'writing' | 'reading' | 'sending';
}

/** What somebody writes to the makers of the program; it waits until it is sent. */
export interface ReportDraft extends Observable<ReportState> {
  setKind(kind: BugReportKind): void;
  write(text: string): void;
  addFiles(files: Iterable<File>): void;
  removeImage(id: number): void;
  /** The report is about another failure now: what was written stays, its pictures don't. */
  beginFailure(): void;
  /** True once it is in the main process's hands, which sees to the rest. Either way a toast tells. */
  send(errorContext: string): Promise<boolean>;
  dispose(): void;
}

const EMPTY: ReportState = {
  kind: 'problem',
  text: '',
  images: [],
  refusals: [],
  asked: false,
  phase: 'writing',
};

export function createReportDraft(): ReportDraft {
  const draft = createObservable(EMPTY);
  let made = 0;
  /** Offers of pictures are read one after the other, so that each knows what is held. */
  let latestOffer = Promise.resolve();

  const release = (images: readonly ReportImage[]) => {
    for (const { url } of images) URL.revokeObjectURL(url);
  };
  const hold = (picture: Blob): ReportImage => {
    made += 1;
    return { id: made, picture, url: URL.createObjectURL(picture) };
  };

  return Object.assign(draft, {
    setKind: (kind: BugReportKind) => draft.set({ kind }),
    write: (written: string) => draft.set({ text: trimToLimit(written) }),
    addFiles(files: Iterable<File>) {
      const offered = [...files];
      if (offered.length === 0 || draft.state.phase === 'sending') return;
      draft.set({ phase: 'reading' });
      const offer = latestOffer.then(async () => {
        const { pictures, refusals } = await admitImages(draft.state.images.length, offered);
        const phase = offer === latestOffer ? 'writing' : 'reading';
        draft.set({ phase, images: [...draft.state.images, ...pictures.map(hold)], refusals });
      });
      latestOffer = offer;
    },
    removeImage(id: number) {
      const { images } = draft.state;
      release(images.filter((image) => image.id === id));
      draft.set({ images: images.filter((image) => image.id !== id), refusals: [] });
    },
    beginFailure() {
      // What is on its way was about something else.
      if (draft.state.phase === 'sending') return;
      release(draft.state.images);
      draft.set({ kind: EMPTY.kind, images: [], refusals: [] });
    },
    async send(errorContext: string) {
      const { kind, text, images, phase } = draft.state;
      if (phase !== 'writing') return false;
      if (isEmptyReport({ text, errorContext, images: images.length })) {
        draft.set({ asked: true });
        return false;
      }
      draft.set({ phase: 'sending' });
      const answer = await encodeImages(images.map(({ picture }) => picture))
        .then((encoded) =>
          finishFirst(bridge().bugReport.submit({ message: reportMessage(errorContext, text), kind, images: encoded })),
        )
        .catch(() => null);
      toast(toastFor(answer));
      if (answer) release(images);
      draft.set(answer ? EMPTY : { phase: 'writing' });
      return answer !== null;
    },
    dispose: () => release(draft.state.images),
  });
}
