/*
 * Draws the form of a bug report: the kind, a text field with dictation, attached pictures, alerts
 * and the buttons. Text, pictures and phase live in the draft, which the form and its description
 * part both subscribe to, and edits go back through the draft's own methods. Sending and
 * cancelling are left to the callbacks, while saving the logs goes straight through the bridge and
 * doesn't touch the draft. While the phase is 'sending', the field is read-only and the buttons
 * are off, so what is being sent can't change under way.
 */
import Paperclip from 'lucide-react/icons/paperclip';
import X from 'lucide-react/icons/x';
import { type ClipboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { BUG_REPORT_IMAGE_MIMES, BUG_REPORT_MAX_MESSAGE_CHARS } from '../../../contract/bug-report-limits.ts';
import type { Dictation } from '../../composer/voice/dictation.ts';
import { RecordingBar } from '../../composer/voice/recording-bar.tsx';
import { UnwrittenRecordings } from '../../composer/voice/unwritten-recordings.tsx';
import { usePhase } from '../../composer/voice/use-voice-recording.ts';
import { VoiceAction } from '../../composer/voice/voice-action.tsx';
import { Button } from '../../kit/button.tsx';
import { ChoiceGroup } from '../../kit/choice-group.tsx';
import { DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../../kit/dialog.tsx';
import { FilePicker } from '../../kit/file-picker.tsx';
import { takeFreeFocus } from '../../kit/focus-return.ts';
import { TextArea } from '../../kit/text-field.tsx';
import { toast } from '../../kit/toast-store.ts';
import { Hint } from '../../kit/tooltip.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import { bridge } from '../../page-bridge.ts';
import { useSelected } from '../../state/observable.ts';
import {
  EMPTY_REPORT_HINT,
  imageRefusalMessage,
  imagesCaption,
  isEmptyReport,
  KINDS,
  LOGS_NOTICE,
  REPORT_KIND_COPY,
} from '../../wording/bug-report-wording.ts';
import type { ReportDraft } from './report-draft.ts';
import { savedToast } from './report-message.ts';

interface ReportFormProps {
  readonly draft: ReportDraft;
  readonly voice: Dictation;
  /**
   * The form doesn't show it: it only counts when deciding whether the report is empty.
   */
  readonly errorContext: string;
  /**
   * When false the microphone button isn't drawn, but recordings still waiting to be written out
   * are handed over all the same.
   */
  readonly canTranscribe: boolean;
  readonly onCancel: () => void;
  readonly onSend: () => void;
}

/**
 * The field's maxLength stops typing without a word, so this tells the person why no more letters
 * appear.
 */
const FULL = `В отчёт помещается ${BUG_REPORT_MAX_MESSAGE_CHARS} знаков.`;

export function ReportForm({ draft, voice, errorContext, canTranscribe, onCancel, onSend }: ReportFormProps) {
  const { kind, text, images, refusals, asked, phase } = useSelected(draft, (state) => state);
  // Only 'sending' locks the form, whereas the send button asks for exactly 'writing' and so is
  // off in every other phase too.
  const isSending = phase === 'sending';
  const copy = REPORT_KIND_COPY[kind];
  // Built anew on each render, so an alert goes as soon as its cause does. The hint about an empty
  // report waits for `asked`, so a fresh form doesn't open with a complaint. Each text doubles as
  // its React key, so two alerts must not read the same.
  const alerts = [
    ...refusals.map(imageRefusalMessage),
    ...(asked && isEmptyReport({ text, errorContext, images: images.length }) ? [EMPTY_REPORT_HINT] : []),
    ...(text.length >= BUG_REPORT_MAX_MESSAGE_CHARS ? [FULL] : []),
  ];
  // Any phase but 'idle' counts, not just 'recording', so a report can't leave while dictation is
  // still at work on its words.
  const isSpeaking = usePhase(voice) !== 'idle';
  return (
    <>
      <DialogHeader>
        <DialogTitle>{copy.title}</DialogTitle>
        <DialogDescription>{copy.description}</DialogDescription>
      </DialogHeader>
      <div className="flex">
        <ChoiceGroup
          label="Тип отчёта"
          choices={KINDS.map((choice) => [choice, REPORT_KIND_COPY[choice].label])}
          value={kind}
          disabled={isSending}
          onChange={draft.setKind}
        />
      </div>
      <Description {...{ draft, voice, canTranscribe }} label={copy.description} />
      <div className="flex flex-col gap-1 text-caption text-muted-foreground">
        <p>{imagesCaption(images.length)}</p>
        {alerts.map((alert) => (
          <p key={alert} role="alert" className="text-small text-destructive">
            {alert}
          </p>
        ))}
        <p>{LOGS_NOTICE}</p>
      </div>
      <DialogFooter>
        <SaveButton off={isSending} />
        <Button off={isSending} onClick={onCancel}>
          Отмена
        </Button>
        <Button look="primary" off={phase !== 'writing' || isSpeaking} onClick={onSend} className="min-w-36">
          {isSending ? 'Отправляем…' : 'Отправить'}
        </Button>
      </DialogFooter>
    </>
  );
}

interface DescriptionProps extends Pick<ReportFormProps, 'draft' | 'voice' | 'canTranscribe'> {
  /**
   * The text field has no visible label, so this becomes its accessible name.
   */
  readonly label: string;
}

/** What the person types, says and shows. */
function Description({ draft, voice, canTranscribe, label }: DescriptionProps) {
  const { text, images, phase } = useSelected(draft, (state) => state);
  const isSending = phase === 'sending';
  const recorder = usePhase(voice);
  const isRecording = recorder === 'recording';
  const area = useRef<HTMLDivElement>(null);
  // Gets the focus back after a recording, and when the list of unwritten recordings asks for it.
  const field = useRef<HTMLTextAreaElement>(null);
  useKeptFocus(area, 'textarea');
  // What the last run of the effect saw. It tells the end of a recording from the first mount,
  // when isRecording is false as well.
  const wasRecording = useRef(false);
  // A layout effect runs once the DOM is updated and before the paint. By then the field has lost
  // its 'invisible' class, without which step the browser would refuse it the focus.
  useLayoutEffect(() => {
    // For isRecording going false, true, false, only the third run gets here.
    if (wasRecording.current && !isRecording) takeFreeFocus(field.current);
    // Has to follow the check above: set earlier, it would equal isRecording and the end of a
    // recording would go unnoticed.
    wasRecording.current = isRecording;
  }, [isRecording]);

  // Turns pasted files into attachments. A paste without files is left to the field.
  const pasteFiles = (event: ClipboardEvent) => {
    const { files } = event.clipboardData;
    if (files.length === 0) return;
    // A clipboard can carry a picture and text together, as when copied from a word processor.
    // Then the default action goes on, so the text lands in the field while the files are
    // attached. With no text there is nothing for the field to insert.
    if (event.clipboardData.getData('text/plain') === '') event.preventDefault();
    draft.addFiles(files);
  };
  // While recording, the bar is laid over the field, which is made invisible but not removed, so
  // it still takes up its space and the dialog keeps its height.
  return (
    <div ref={area} className="flex flex-col gap-3">
      <div inert={isSending} className="contents">
        <UnwrittenRecordings voice={voice} focusField={() => field.current?.focus()} />
      </div>
      <div className="relative">
        {isRecording && (
          <div className="absolute inset-0 flex flex-col justify-end rounded-control border border-border pt-3">
            <RecordingBar voice={voice} />
          </div>
        )}
        {/* Out of sight, the field keeps what it can undo. */}
        <div className={isRecording ? 'invisible' : ''}>
          <TextArea
            ref={field}
            rows={6}
            aria-label={label}
            value={text}
            readOnly={isSending}
            maxLength={BUG_REPORT_MAX_MESSAGE_CHARS}
            onChange={({ target }) => draft.write(target.value)}
            onPaste={pasteFiles}
          />
          <div className="-ml-1.5 flex items-center gap-1 pt-1">
            <AttachButton off={isSending} onFiles={draft.addFiles} />
            {canTranscribe && (
              <VoiceAction
                disabled={isSending}
                voice={{ phase: recorder, start: () => void voice.start(), cancel: voice.cancel }}
              />
            )}
          </div>
        </div>
      </div>
      {images.length > 0 && (
        <ul aria-label="Приложенные картинки" className="flex flex-wrap gap-2.5">
          {images.map(({ id, url }, index) => (
            <li key={id} className="relative size-16">
              <img
                src={url}
                alt={`Картинка ${index + 1}`}
                className="size-full rounded-card border border-border object-cover"
              />
              <Button
                size="icon"
                aria-label={`Убрать картинку ${index + 1}`}
                off={isSending}
                onClick={() => draft.removeImage(id)}
                className="absolute -top-1.5 -right-1.5 size-5 rounded-full bg-foreground text-background hover:bg-foreground/85"
              >
                <X aria-hidden="true" size={14} />
              </Button>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}

interface AttachButtonProps {
  readonly off: boolean;
  readonly onFiles: (files: readonly File[]) => void;
}

/**
 * Serves as both the tooltip and the accessible name, since the button shows only an icon.
 */
const ATTACH_LABEL = 'Приложить картинку';

function AttachButton({ off, onFiles }: AttachButtonProps) {
  // The button passes its click on to this input, which opens the file chooser; what is picked
  // comes back through onPick.
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <>
      <Hint text={ATTACH_LABEL}>
        <Button
          size="icon"
          aria-label={ATTACH_LABEL}
          off={off}
          onClick={() => chooser.current?.click()}
          className="rounded-full text-muted-foreground hover:text-foreground"
        >
          <Paperclip aria-hidden="true" size={18} />
        </Button>
      </Hint>
      <FilePicker ref={chooser} multiple accept={BUG_REPORT_IMAGE_MIMES.join()} onPick={onFiles} />
    </>
  );
}

/** Of the logs alone, for whoever sends them another way. */
function SaveButton({ off }: { readonly off: boolean }) {
  // Keeps the button off from the click until the answer, so a second save can't start meanwhile.
  const [isSaving, setSaving] = useState(false);
  const save = async () => {
    setSaving(true);
    // A rejected call becomes a 'failed' answer without a reason. That way the button is always
    // turned on again after it, and savedToast falls back to its general advice about folder
    // permissions.
    const answer = await bridge()
      .bugReport.saveToFile()
      .catch(() => ({ state: 'failed' }) as const);
    setSaving(false);
    // Null after a cancelled save, which needs no toast.
    const told = savedToast(answer);
    if (told) toast(told);
  };
  return (
    <Button look="outline" off={off || isSaving} onClick={save} className="mr-auto">
      Сохранить в файл
    </Button>
  );
}
