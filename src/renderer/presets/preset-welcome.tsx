/*
 * Draws the start of an empty chat: the preset's greeting, the tile of its connections, and its
 * prompts as chips in groups. A chip hands its message to onPick and keeps no state of its own.
 * Whether it looks pressed follows from comparing that message with the field's text, which comes
 * in as fieldText, so editing the field releases the chip without a call.
 */
import type { PresetDocument } from '../../contract/presets.ts';
import { Tooltip, TooltipContent, TooltipTrigger } from '../kit/tooltip.tsx';
import { PresetIcon } from './icons/preset-icon.tsx';
import { PresetConnectionsTile } from './preset-connections-tile.tsx';

/**
 * Backgrounds for the group icons, dealt out by position and starting over after the last: a fifth
 * group has index 4, and 4 % 4 gives the first one again. The class names are written out whole
 * because Tailwind finds them by scanning the source text.
 */
const PREVIEWS = [
  'from-tile-sky/25 to-tile-emerald/15',
  'from-tile-orange/25 to-tile-rose/15',
  'from-tile-violet/25 to-tile-blue/15',
  'from-tile-emerald/25 to-tile-sky/15',
];

interface PresetWelcomeProps {
  readonly preset: PresetDocument;
  /** Of the message field. */
  readonly fieldText: string;
  /**
   * Gets the prompt's full message, not the title on its chip.
   */
  readonly onPick: (message: string) => void;
}

/** An empty chat that was started from a preset: what it is for, and messages to begin with. */
export function PresetWelcome({ preset, fieldText, onPick }: PresetWelcomeProps) {
  return (
    <div className="min-h-0 flex-1 overflow-y-auto px-4 py-8">
      <div className="mx-auto flex min-h-full max-w-column flex-col justify-center gap-6 wrap-anywhere">
        <header className="text-center text-balance">
          <h2 className="text-greeting font-semibold tracking-tight">{preset.hero.title}</h2>
          <p className="mt-2 text-muted-foreground">{preset.hero.subtitle}</p>
        </header>
        <PresetConnectionsTile />
        <div className="flex flex-col divide-y divide-border">
          {preset.groups.map(({ icon, title, prompts }, group) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two may have one title
            <section key={group} aria-label={title} className="flex items-center gap-4 py-4">
              <div
                aria-hidden="true"
                className={`flex size-14 shrink-0 items-center justify-center rounded-card bg-linear-to-br ${PREVIEWS[group % PREVIEWS.length]}`}
              >
                <PresetIcon name={icon} className="size-6" />
              </div>
              <div className="min-w-0">
                <h3 className="mb-2 font-medium">{title}</h3>
                <div className="flex flex-wrap gap-2">
                  {prompts.map(({ title: name, message }, place) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: as above
                    <PromptChip key={place} {...{ name, message, onPick }} pressed={fieldText === message} />
                  ))}
                </div>
              </div>
            </section>
          ))}
        </div>
      </div>
    </div>
  );
}

interface PromptChipProps {
  readonly name: string;
  readonly message: string;
  /**
   * True only while the field holds exactly this message; one more character makes it false.
   */
  readonly pressed: boolean;
  readonly onPick: (message: string) => void;
}

/**
 * The chip shows the short name, its tooltip the message that a click hands over, with line breaks
 * kept. The tooltip is limited to the height available, so a very long message is cut off there.
 */
function PromptChip({ name, message, pressed, onPick }: PromptChipProps) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <button
          type="button"
          aria-pressed={pressed}
          onClick={() => onPick(message)}
          className="rounded-full border border-border bg-card px-3 py-1.5 text-small transition-colors hover:border-field-border aria-pressed:border-primary aria-pressed:bg-primary/10"
        >
          {name}
        </button>
      </TooltipTrigger>
      <TooltipContent className="max-h-(--radix-tooltip-content-available-height) overflow-hidden wrap-anywhere whitespace-pre-wrap">
        {message}
      </TooltipContent>
    </Tooltip>
  );
}
