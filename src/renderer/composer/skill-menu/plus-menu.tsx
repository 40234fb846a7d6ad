/*
 * Draws the plus button of the composer and its menu of three levels: the root, the skills and the
 * connectors that the preset needs. The level is state of the menu, and each level is mounted anew
 * when shown, which is how it takes the focus. Entries that finish the job close the menu, return
 * the focus to the composer and then act; the others only change the level. Connector data comes
 * from a hook and can change while the menu is open, so what is shown is worked out on each
 * render.
 */
import ChevronRight from 'lucide-react/icons/chevron-right';
import FileText from 'lucide-react/icons/file-text';
import Paperclip from 'lucide-react/icons/paperclip';
import Plug from 'lucide-react/icons/plug';
import Plus from 'lucide-react/icons/plus';
import {
  type ComponentProps,
  type KeyboardEvent,
  type RefObject,
  useCallback,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { type PresetConnections, useConnectorHelp } from '../../connectors/connector-help.ts';
import { workingConnectors } from '../../connectors/connector-list.ts';
import { Button } from '../../kit/button.tsx';
import { focusComposer, returnToComposer } from '../../kit/focus-composer.ts';
import { moveActiveIndex } from '../../kit/move-active-index.ts';
import { Popover, PopoverContent, PopoverTrigger } from '../../kit/popover.tsx';
import { Hint } from '../../kit/tooltip.tsx';
import type { ComposerSkill } from '../../skills/skill-mentions.ts';
import { useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { chooseFiles } from '../attachments/attach-files.ts';
import { insertSkill } from './insert-skill.ts';
import { MenuEntries, MenuEntry } from './menu-entries.tsx';
import { PresetConnectors } from './preset-connectors.tsx';
import { SKILL_MENU_CLASS, SkillMenu } from './skill-menu.tsx';
import { inMenuOrder, type SkillMenuItem } from './slash-menu-model.ts';

const FILE_HINT =
  'Добавить файл в разговор. Документ ассистент получает текстом и только читает: править его он не может';

/**
 * The keys also define the Level type, so a new level needs its class here.
 */
const LEVEL_CLASS = { root: 'w-72 p-1', skills: SKILL_MENU_CLASS, connectors: 'w-96 p-1' };
type Level = keyof typeof LEVEL_CLASS;

interface PlusMenuProps {
  readonly skills: readonly ComposerSkill[];
  readonly field: RefObject<HTMLTextAreaElement | null>;
  readonly disabled: boolean;
}

/** What can be added to a message; nothing is drawn where nothing can. */
export function PlusMenu({ skills, field, disabled }: PlusMenuProps) {
  const { composer } = useThreadRuntime();
  const { views, open: openSettings, connect, preset } = useConnectorHelp();
  const [open, setOpen] = useState(false);
  // The level left last is kept as well: on the way back to the root, the entry whose data-level
  // equals it gets the focus. No entry has the level 'root', so a fresh menu starts at its first
  // one.
  const [{ wanted, from }, setPlace] = useState<{ wanted: Level; from: Level }>({ wanted: 'root', from: 'root' });

  const canAttach = composer.accept() !== null;
  // Without connectors there are no settings to offer, and through the next line no connectors
  // level either.
  const settings = views.length > 0 ? openSettings : null;
  const needed = settings && preset;
  const down = needed ? countDown(needed) : 0;
  // If the preset's needs vanish while their level is open, the root is shown instead of an empty
  // popover. The wish itself stays in the state, so the level returns if they do.
  const level = wanted === 'connectors' && !needed ? 'root' : wanted;
  if (!canAttach && skills.length === 0 && !settings) return null;

  const change = (opens: boolean) => {
    // Reset on opening, not on closing: closeAnd sets the state directly and doesn't pass through
    // here, and a closing menu keeps its level while it fades.
    if (opens) setPlace({ wanted: 'root', from: 'root' });
    setOpen(opens);
  };
  // It records the level on screen, not the wanted one, as the two can differ.
  const goTo = (next: Level) => setPlace({ wanted: next, from: level });
  // Gives back a handler and runs nothing yet. The action comes last, so if it moves the focus
  // elsewhere, the composer doesn't take it back.
  const closeAnd = (act: () => void) => () => {
    setOpen(false);
    focusComposer();
    act();
  };
  const onEscape = (event: Event) => {
    // At once: the next letter may come before the menu has faded.
    if (level === 'root') return void focusComposer();
    // Preventing the default keeps the popover open, so from an inner level Escape goes one step
    // back and only the root closes.
    event.preventDefault();
    goTo('root');
  };

  return (
    <Popover open={open} onOpenChange={change}>
      <Hint text="Добавить к сообщению: файл, навык или коннектор">
        <PopoverTrigger asChild>
          <PlusButton disabled={disabled} down={down} />
        </PopoverTrigger>
      </Hint>
      <PopoverContent
        aria-label="Добавить к сообщению"
        side="top"
        align="start"
        onEscapeKeyDown={onEscape}
        // The sign-in to a connector opens beside the menu, which then tells how it went.
        onFocusOutside={(event) => level === 'connectors' && event.preventDefault()}
        onCloseAutoFocus={returnToComposer}
        className={LEVEL_CLASS[level]}
      >
        {level === 'root' && (
          <MenuEntries focusOn={from}>
            {canAttach && (
              <MenuEntry icon={<Paperclip />} title={FILE_HINT} onClick={closeAnd(() => chooseFiles(composer))}>
                Файл
              </MenuEntry>
            )}
            {skills.length > 0 && (
              <MenuEntry icon={<FileText />} end={<ChevronRight />} data-level="skills" onClick={() => goTo('skills')}>
                Навык
              </MenuEntry>
            )}
            {settings && (
              <MenuEntry
                icon={<Plug />}
                title="Коннекторы: подключить свои сервисы к агенту"
                data-level="connectors"
                end={needed ? <NeededCount needed={needed} /> : workingConnectors(views)}
                onClick={needed ? () => goTo('connectors') : closeAnd(() => settings(null))}
              >
                Коннекторы
              </MenuEntry>
            )}
          </MenuEntries>
        )}
        {level === 'skills' && (
          <SkillsLevel
            skills={skills}
            onPick={(name) => closeAnd(() => field.current && insertSkill(field.current, name))()}
          />
        )}
        {level === 'connectors' && needed && settings && (
          <PresetConnectors
            needed={needed}
            onBack={() => goTo('root')}
            onConnect={(id) =>
              connect
                ? connect(
                    id,
                    closeAnd(() => settings(id)),
                  )
                : settings(id)
            }
            onSettings={closeAnd(() => settings(null))}
          />
        )}
      </PopoverContent>
    </Popover>
  );
}

interface PlusButtonProps extends ComponentProps<typeof Button> {
  /** How many connectors of the preset don't work. */
  readonly down: number;
}

/**
 * The popover trigger passes its handlers and aria-expanded down as props, so they must reach the
 * real button. They are spread first, which lets the size, label and classes below win. The count
 * is in the label too, since the badge alone would be read as a bare number.
 */
function PlusButton({ down, ...button }: PlusButtonProps) {
  return (
    <Button
      {...button}
      size="icon"
      aria-label={`Добавить к сообщению${down > 0 ? `. Не работают коннекторы: ${down}` : ''}`}
      className="relative rounded-full text-muted-foreground hover:text-foreground aria-expanded:bg-muted"
    >
      <Plus aria-hidden="true" size={18} />
      {down > 0 && (
        <span className="absolute -top-0.5 -right-0.5 flex h-4 min-w-4 items-center justify-center rounded-full bg-destructive px-1 text-caption text-destructive-foreground tabular-nums">
          {down}
        </span>
      )}
    </Button>
  );
}

/** How many of the preset's connectors work. */
function NeededCount({ needed }: { readonly needed: PresetConnections }) {
  // With three rows, one of which has an action, this reads «2 из 3» in red with a dot; with no
  // such row the dot and the red are gone.
  const { length } = needed.rows;
  const down = countDown(needed);
  return (
    <span className={`flex items-center gap-1.5 ${down > 0 ? 'text-destructive' : ''}`}>
      {down > 0 && <span className="size-1.5 rounded-full bg-current" />}
      {length - down} из {length}
      <ChevronRight />
    </span>
  );
}

/**
 * A connector counts as down when there is still something to do for it, that is, when its action
 * isn't null.
 */
const countDown = ({ rows }: PresetConnections) => rows.filter(({ action }) => action !== null).length;

interface SkillsLevelProps extends Pick<PlusMenuProps, 'skills'> {
  readonly onPick: (name: string) => void;
}

function SkillsLevel({ skills, onPick }: SkillsLevelProps) {
  // Wrapped in the shape that SkillMenu takes, with no preset group. The memo matters beyond
  // speed: the identity of this object tells below whether the highlight is still valid.
  const model = useMemo(() => ({ preset: null, rest: inMenuOrder(skills) }), [skills]);
  // The index is stored with the model it was set for. If row 4 is highlighted and the skills
  // change, the models differ and the highlight is 0 in that same render, with no effect to reset
  // it.
  const [marked, setMarked] = useState({ model, index: 0 });
  const highlighted = marked.model === model ? marked.index : 0;
  const highlight = useCallback((index: number) => setMarked({ model, index }), [model]);
  // The highlight lives in this component, so moving it doesn't render the parent again; onPick
  // and this callback then stay the same, and the memoised rows are spared.
  const choose = useCallback(({ name }: SkillMenuItem) => onPick(name), [onPick]);
  const list = useRef<HTMLDivElement>(null);
  // The list takes the keys itself, so it needs the focus as soon as it appears, before the
  // browser paints.
  useLayoutEffect(() => list.current?.focus({ preventScroll: true }), []);

  const onKeyDown = (event: KeyboardEvent) => {
    const { key, shiftKey, ctrlKey, metaKey, altKey } = event;
    const next = moveActiveIndex(highlighted, key, skills.length);
    // Tab picks only on its own: with Shift or another modifier it keeps its usual meaning.
    const picks = key === 'Enter' || (key === 'Tab' && !shiftKey && !ctrlKey && !metaKey && !altKey);
    // Other keys pass through untouched, Escape among them, which the popover handles.
    if (next === null && !picks) return;
    event.preventDefault();
    // Undefined when there are no skills: Enter is then swallowed and picks nothing.
    const name = model.rest[highlighted]?.name;
    if (next !== null) highlight(next);
    else if (name !== undefined) onPick(name);
  };
  return (
    <SkillMenu
      ref={list}
      tabIndex={0}
      onKeyDown={onKeyDown}
      model={model}
      highlighted={highlighted}
      onHighlight={highlight}
      onChoose={choose}
    />
  );
}
