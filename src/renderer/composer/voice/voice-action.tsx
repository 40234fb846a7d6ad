/*
 * Draws one round button whose label, click and icon follow from the recorder's phase. The phase
 * goes through actionOf, which gives back a label and, where something can be done, a handler; a
 * missing handler turns the button off. Idle shows a microphone, the other phases a spinning
 * loader.
 */
import LoaderCircle from 'lucide-react/icons/loader-circle';
import Mic from 'lucide-react/icons/mic';
import { Button } from '../../kit/button.tsx';
import { Hint } from '../../kit/tooltip.tsx';
import type { RecorderPhase } from './voice-recorder.ts';

export interface VoiceControl {
  readonly phase: RecorderPhase;
  start(): void;
  cancel(): void;
}

/** The microphone under a field. */
export function VoiceAction({ disabled, voice }: { readonly disabled: boolean; readonly voice: VoiceControl }) {
  const { label, onClick } = actionOf(voice);
  const Icon = voice.phase === 'idle' ? Mic : LoaderCircle;
  return (
    <Hint text={label}>
      {/* A button that is switched off gets no pointer. */}
      <span>
        <Button
          size="icon"
          aria-label={label}
          disabled={disabled}
          off={onClick === undefined}
          onClick={onClick}
          className="rounded-full text-muted-foreground hover:text-foreground"
        >
          <Icon aria-hidden="true" size={18} className={voice.phase === 'idle' ? '' : 'animate-spin'} />
        </Button>
      </span>
    </Hint>
  );
}

/**
 * start and cancel are taken off the object and passed on as bare functions, so a VoiceControl
 * must not rely on "this" in them.
 */
function actionOf({ phase, start, cancel }: VoiceControl) {
  switch (phase) {
    case 'sending':
      return { label: 'Распознаю запись' };
    case 'opening':
      return { label: 'Отменить включение микрофона', onClick: cancel };
    case 'idle':
    case 'recording':
      return { label: 'Записать голосом', onClick: start };
  }
}
