import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from 'react';
import { editField, type FieldEdit } from '../kit/edit-field.ts';
import { isAtComposer } from '../kit/focus-composer.ts';
import { focusTaken } from '../kit/focus-return.ts';
import { Hint } from '../kit/tooltip.tsx';
import { type ComposerSkill, removeSkillTokenBefore } from '../skills/skill-mentions.ts';
import { useThread, useThreadRuntime } from '../thread-runtime/use-thread.ts';
import { ComposerAttachments } from './attachments/composer-attachments.tsx';
import { FileDrop } from './attachments/file-drop.tsx';
import { ComposerActions, StopAction } from './composer-actions.tsx';
import { ComposerField } from './composer-field.tsx';
import { continueList } from './continue-list.ts';
import { PlusMenu } from './skill-menu/plus-menu.tsx';
import { SlashMenu, type SlashMenuInputs } from './skill-menu/slash-menu.tsx';
import type { Dictation } from './voice/dictation.ts';
import { insertWords } from './voice/insert-words.ts';
import type { FieldSelection } from './voice/place-recognised.ts';
import { RecordingBar } from './voice/recording-bar.tsx';
import { UnwrittenRecordings } from './voice/unwritten-recordings.tsx';
import { usePhase, useVoiceRecording } from './voice/use-voice-recording.ts';

const NO_SKILLS: readonly ComposerSkill[] = [];
/** Plainer than the recording's own button, which is the one that people look for there. */
const STOP_BESIDE_RECORDING = (
  <Hint text="Остановить ответ">
    <span className="rounded-full">
      <StopAction className="bg-muted text-foreground hover:bg-border" />
    </span>
  </Hint>
);

interface ComposerProps extends Partial<SlashMenuInputs> {
  /** There is nothing yet that could answer. */
  readonly disabled: boolean;
  readonly placeholder: string;
  /** Whether the model that the message goes to takes pictures. */
  readonly seesPictures?: boolean;
  readonly modePicker?: ReactNode;
  readonly modelPicker?: ReactNode;
  readonly contextRing?: ReactNode;
  /** Somebody writes down what is said. */
  readonly canTranscribe?: boolean;
  /** The chat's own, which outlives its view. */
  readonly dictation?: Dictation;
  /** The person goes on to another chat while a message waits here until it can be sent. */
  readonly onLeftWaiting?: () => void;
}

/** Where the person writes their next message. */
export function MessageComposer({
  skills = NO_SKILLS,
  disabled,
  placeholder,
  seesPictures = true,
  modePicker,
  modelPicker,
  contextRing,
  canTranscribe = false,
  dictation,
  onLeftWaiting = () => {},
  ...slashMenu
}: ComposerProps) {
  const box = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  // Whoever writes goes on while the assistant starts anew: only the sending waits.
  const [isWritable, setWritable] = useState(!disabled);
  if (!disabled && !isWritable) setWritable(true);
  useFieldFocus(field, disabled);
  const { voice, phase, startDictation } = useDictation(field, skills, dictation);
  const running = useThread((state) => state.running);
  const [isHeldBack, setHeldBack] = useState(false);
  if (!running && isHeldBack) setHeldBack(false);

  const editOnKey = (event: KeyboardEvent) => {
    const area = field.current;
    if (area === null || event.target !== area) return;
    const edit = editFor(event, area, skills);
    if (edit === null) return;
    event.preventDefault();
    event.stopPropagation();
    editField(area, edit);
  };

  /** A press beside the field and the buttons goes to the field. */
  const keepFocus = (event: MouseEvent) => {
    const { target, currentTarget } = event;
    // A list that opens from here lies elsewhere in the page.
    if (!(target instanceof Element) || !currentTarget.contains(target)) return;
    if (target.closest('textarea, button')) return;
    event.preventDefault();
    field.current?.focus();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the field itself
    <div
      ref={box}
      data-composer
      onKeyDownCapture={editOnKey}
      onMouseDown={keepFocus}
      className="relative rounded-box border border-border bg-card pt-3.5 shadow-raised transition-colors has-[textarea:focus]:border-field-border"
    >
      <ComposerAttachments seesPictures={seesPictures} />
      <UnwrittenRecordings voice={voice} />
      {phase === 'recording' && <RecordingBar voice={voice} extraAction={running && STOP_BESIDE_RECORDING} />}
      {/* Hidden, the field keeps what it can undo. */}
      <div hidden={phase === 'recording'}>
        <ComposerField
          {...{ field, skills }}
          placeholder={phase === 'sending' ? 'Расшифровываю сказанное…' : placeholder}
          disabled={!isWritable}
          canSend={!disabled}
          onHeldBack={() => setHeldBack(true)}
          onLeftWaiting={onLeftWaiting}
          speaking={phase !== 'idle'}
        />
        <SlashMenu {...{ box, field, skills }} {...slashMenu} />
        <ComposerActions
          {...{ modePicker, modelPicker, contextRing, disabled, canTranscribe }}
          heldBack={isHeldBack}
          plusMenu={<PlusMenu {...{ field, skills }} disabled={!isWritable} />}
          voice={{ phase, start: startDictation, cancel: voice.cancel }}
        />
      </div>
      <FileDrop />
    </div>
  );
}

/** Puts what the person says where the caret was when they began. */
function useDictation(
  field: RefObject<HTMLTextAreaElement | null>,
  skills: readonly ComposerSkill[],
  lasting: Dictation | undefined,
) {
  const { composer } = useThreadRuntime();
  const pressed = useRef<FieldSelection>(null);
  const voice = useVoiceRecording((words) => {
    if (!field.current) return;
    const names = skills.map(({ name }) => name);
    composer.setText(insertWords(field.current, { words, pressed: pressed.current, skills: names }));
  }, lasting);
  const phase = usePhase(voice);

  const microphoneWasOn = useRef(false);
  useEffect(() => {
    const isOn = phase === 'opening' || phase === 'recording';
    if (microphoneWasOn.current && !isOn && isAtComposer()) field.current?.focus();
    microphoneWasOn.current = isOn;
  }, [phase, field]);

  const startDictation = () => {
    const { value: text = '', selectionStart: start = 0, selectionEnd: end = 0 } = field.current ?? {};
    pressed.current = { text, start, end };
    void voice.start();
  };
  return { voice, phase, startDictation };
}

/** What a key does to the text in place of its everyday work. */
function editFor(press: KeyboardEvent, area: HTMLTextAreaElement, skills: readonly ComposerSkill[]): FieldEdit | null {
  const { value, selectionStart: caret, selectionEnd } = area;
  if (caret !== selectionEnd || press.ctrlKey || press.metaKey) return null;
  if (press.key === 'Enter' && press.shiftKey && !press.nativeEvent.isComposing) return continueList(value, caret);
  if (press.key !== 'Backspace' || press.shiftKey) return null;
  const names = skills.map(({ name }) => name);
  return removeSkillTokenBefore(value, caret, names);
}

/** The focus goes into the field when it appears, or as soon as it can be used, unless the person went elsewhere. */
function useFieldFocus(field: RefObject<HTMLTextAreaElement | null>, disabled: boolean): void {
  // A text that waits here is written on from its end.
  useEffect(() => {
    const end = field.current?.value.length ?? 0;
    field.current?.setSelectionRange(end, end);
  }, [field]);

  const waitingSince = useRef<Element | null>(null);
  useEffect(() => {
    const focused = document.activeElement;
    if (disabled) waitingSince.current = focused;
    // A second click on the chat that opens here has begun to rename it.
    else if (focused?.matches('[data-names-chat]')) return;
    // Whoever switches a skill in the settings has the assistant started anew, and goes on there.
    else if (field.current?.closest('[aria-hidden="true"]')) return;
    else if (!focusTaken() || [null, focused].includes(waitingSince.current)) field.current?.focus();
  }, [field, disabled]);
}
