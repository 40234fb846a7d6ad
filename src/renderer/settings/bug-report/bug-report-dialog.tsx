import { type DragEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { isJsonObject } from '../../../contract/json-object.ts';
import type { Dictation } from '../../composer/voice/dictation.ts';
import { appendRecognised } from '../../composer/voice/place-recognised.ts';
import { useVoiceRecording } from '../../composer/voice/use-voice-recording.ts';
import { Dialog, DialogContent } from '../../kit/dialog.tsx';
import { toast } from '../../kit/toast-store.ts';
import { usePerson } from '../../organisation/person.ts';
import { keepDraft, keptDraft } from '../../state/kept-drafts.ts';
import { useSelected } from '../../state/observable.ts';
import { carriesFiles } from '../../wording/bug-report-wording.ts';
import { openBugReport } from './bug-report-opening.ts';
import { createReportDraft, type ReportDraft } from './report-draft.ts';
import { ReportForm } from './report-form.tsx';

interface BugReportDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  /** What a failing screen has told of its failure. */
  readonly errorContext?: string | undefined;
  /** Somebody writes down what is said. */
  readonly canTranscribe: boolean;
}

/** Tells the makers of the program of a problem or a wish. What isn't sent yet outlives its closing. */
export function BugReportDialog({ open, onOpenChange, errorContext = '', canTranscribe }: BugReportDialogProps) {
  const [draft] = useState(createReportDraft);
  useEffect(() => draft.dispose, [draft]);
  useKeptText(draft);
  useEffect(() => {
    if (open && errorContext) draft.beginFailure();
  }, [open, errorContext, draft]);
  const voice = useVoiceRecording((words) => draft.write(appendRecognised(draft.state.text, words)));
  useWaitingRecordings(voice, open);

  const close = () => {
    voice.cancel();
    onOpenChange(false);
  };
  const latestContext = useRef(errorContext);
  useEffect(() => {
    latestContext.current = errorContext;
  });
  const send = async () => {
    const isSent = await draft.send(errorContext);
    // By then it may be open for another failure.
    if (isSent && latestContext.current === errorContext) onOpenChange(false);
  };

  const takeFiles = (drag: DragEvent) => {
    if (!carriesFiles(drag.nativeEvent)) return;
    drag.preventDefault();
    if (drag.type === 'drop') draft.addFiles(drag.dataTransfer.files);
    else drag.dataTransfer.dropEffect = 'copy';
  };
  const startWriting = (event: Event) => {
    event.preventDefault();
    if (!(event.currentTarget instanceof HTMLElement)) return;
    const field = event.currentTarget.querySelector('textarea');
    field?.focus();
    field?.setSelectionRange(field.value.length, field.value.length);
  };
  return (
    <Dialog open={open} onOpenChange={(next) => !next && close()}>
      <DialogContent onOpenAutoFocus={startWriting} onDragOver={takeFiles} onDrop={takeFiles}>
        <ReportForm {...{ draft, voice, errorContext, canTranscribe }} onCancel={close} onSend={send} />
      </DialogContent>
    </Dialog>
  );
}

/** The text also outlives the sign-in, for the same person. */
function useKeptText(draft: ReportDraft): void {
  const selfId = usePerson()?.id ?? null;
  useEffect(() => {
    if (selfId === null) return;
    const keep = () => {
      const { text } = draft.state;
      keepDraft(selfId, 'report', text === '' ? null : { text });
    };
    // Never ended: one that is still being sent when the sign-in ends is forgotten once it has gone out.
    draft.subscribe(keep);
    const kept = keptDraft(selfId, 'report');
    const earlier = isJsonObject(kept) && typeof kept.text === 'string' ? kept.text : '';
    // The person may have begun to write before the server told who they are.
    const { text } = draft.state;
    if (text !== earlier) draft.write([earlier, text].filter(Boolean).join('\n\n'));
  }, [draft, selfId]);
}

/** What couldn't be written down, or was brought back, lies in the dialog: nobody sees it there while that is closed. */
function useWaitingRecordings(voice: Dictation, open: boolean): void {
  const waiting = useSelected(voice, ({ unwritten }) => unwritten.filter(({ problem }) => problem !== null).length);
  const tell = useEffectEvent(() => {
    if (open) return;
    toast({
      title: 'Голосовой ввод',
      description: 'Запись ждёт в отчёте о проблеме.',
      action: { label: 'Открыть', onClick: () => openBugReport() },
    });
  });
  useEffect(() => {
    if (waiting > 0) tell();
  }, [waiting]);
}
