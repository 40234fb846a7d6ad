import { type RefObject, useCallback, useEffect, useEffectEvent, useMemo, useState } from 'react';
import type { SkillRow } from '../../../shared/skill-row.ts';
import { moveActiveIndex } from '../../kit/move-active-index.ts';
import { Popover, PopoverAnchor, PopoverContent } from '../../kit/popover.tsx';
import type { ComposerSkill } from '../../skills/skill-mentions.ts';
import { insertSkill } from './insert-skill.ts';
import { SKILL_MENU_CLASS, SkillMenu, skillOptionId } from './skill-menu.tsx';
import { menuItems, type SkillMenuItem, type SkillPreset, slashMenu } from './slash-menu-model.ts';
import { slashQuery, typedSlashAt } from './slash-query.ts';

const NO_ROWS: readonly SkillRow[] = [];
const NONE: ReadonlySet<string> = new Set();

export interface SlashMenuInputs {
  /** Those that a message can name. */
  readonly skills: readonly ComposerSkill[];
  /** Every skill that the person can see, also those that are off. */
  readonly skillShelf?: readonly SkillRow[];
  /** The records that are being switched on. */
  readonly skillsEnabling?: ReadonlySet<string>;
  readonly onEnableSkill?: (recordId: string) => void;
  /** The preset that the chat began with. */
  readonly preset?: SkillPreset | null;
}

interface SlashMenuProps extends SlashMenuInputs {
  readonly field: RefObject<HTMLTextAreaElement | null>;
  /** The menu comes up above it. */
  readonly box: RefObject<HTMLElement | null>;
}

/** Offers skills while a name is written after a "/". The field keeps the focus and its keys but for those that choose. */
export function SlashMenu(props: SlashMenuProps) {
  const { slash, close } = useSlash(props);
  return slash && <OpenSlashMenu {...props} slash={slash} close={close} />;
}

/** The "/" after which a name is being written, and what there is of it. */
interface Slash {
  readonly at: number;
  readonly query: string;
}

function useSlash({ field, box }: SlashMenuProps) {
  const [slash, setSlash] = useState<Slash | null>(null);
  const close = useCallback(() => setSlash(null), []);
  useEffect(() => {
    const follow = (typed: number | null = null) =>
      setSlash((last) => {
        const at = typed ?? last?.at ?? null;
        const { value = '', selectionStart = 0 } = field.current ?? {};
        const query = slashQuery(value, selectionStart, at);
        if (at === null || query === null) return null;
        return at === last?.at && query === last.query ? last : { at, query };
      });
    const onInput = (event: Event) => {
      const { target } = event;
      if (!(event instanceof InputEvent) || !(target instanceof HTMLTextAreaElement)) return;
      follow(typedSlashAt(target.value, target.selectionStart, event));
    };
    const onSelection = () => follow();
    const onFocusOut = ({ target }: Event) => {
      // While another window has the focus, the field is still the one that would have it here.
      if (target !== document.activeElement) setSlash(null);
    };
    const around = box.current;
    around?.addEventListener('input', onInput);
    around?.addEventListener('focusout', onFocusOut);
    document.addEventListener('selectionchange', onSelection);
    return () => {
      around?.removeEventListener('input', onInput);
      around?.removeEventListener('focusout', onFocusOut);
      document.removeEventListener('selectionchange', onSelection);
    };
  }, [field, box]);
  return { slash, close };
}

interface OpenSlashMenuProps extends SlashMenuProps {
  readonly slash: Slash;
  readonly close: () => void;
}

function OpenSlashMenu({
  field,
  box,
  slash: { at, query },
  close,
  skills,
  skillShelf = NO_ROWS,
  skillsEnabling = NONE,
  onEnableSkill,
  preset = null,
}: OpenSlashMenuProps) {
  const model = useMemo(
    () => slashMenu({ skills, shelf: skillShelf, enabling: skillsEnabling, preset }, query),
    [skills, skillShelf, skillsEnabling, preset, query],
  );
  const items = useMemo(() => menuItems(model), [model]);
  const [marked, setMarked] = useState({ query, name: '' });
  // Another list may hold the same entry in another place.
  const highlighted =
    marked.query === query
      ? Math.max(
          0,
          items.findIndex(({ name }) => name === marked.name),
        )
      : 0;
  const highlight = useCallback(
    (index: number) => setMarked({ query, name: items[index]?.name ?? '' }),
    [items, query],
  );
  const choose = useCallback(
    (item: SkillMenuItem) => {
      if (field.current === null) return;
      if (item.state === 'off') onEnableSkill?.(item.recordId);
      if (item.state !== 'ready') return;
      insertSkill(field.current, item.name, at);
      close();
    },
    [field, at, close, onEnableSkill],
  );
  const shown = items.length > 0;
  useMenuKeys({ field, box }, shown, (event) => {
    const { key, shiftKey, ctrlKey, metaKey } = event;
    const item = items[highlighted];
    if (key === 'ArrowDown' || key === 'ArrowUp') highlight(moveActiveIndex(highlighted, key, items.length) ?? 0);
    else if (key === 'Escape') close();
    else if ((key === 'Enter' || key === 'Tab') && !shiftKey && !ctrlKey && !metaKey && item) choose(item);
    else return false;
    return true;
  });
  useActiveOption(field, shown ? highlighted : null);

  if (!shown) return null;
  return (
    <Popover open>
      <PopoverAnchor virtualRef={box} />
      <PopoverContent
        role="region"
        aria-label="Навыки"
        side="top"
        align="start"
        sideOffset={8}
        onOpenAutoFocus={(event) => event.preventDefault()}
        onCloseAutoFocus={(event) => event.preventDefault()}
        // The field keeps the focus.
        onMouseDown={(event) => event.preventDefault()}
        className={SKILL_MENU_CLASS}
      >
        <SkillMenu model={model} highlighted={highlighted} onHighlight={highlight} onChoose={choose} />
      </PopoverContent>
    </Popover>
  );
}

/** Hears the field's keys before whatever else does; `take` says whether it has used one. */
function useMenuKeys(
  { field, box }: Pick<SlashMenuProps, 'field' | 'box'>,
  enabled: boolean,
  take: (event: KeyboardEvent) => boolean,
): void {
  const takeLatest = useEffectEvent(take);
  useEffect(() => {
    const around = box.current;
    if (around === null || !enabled) return;
    const onKey = (event: KeyboardEvent) => {
      if (event.target !== field.current || event.isComposing || !takeLatest(event)) return;
      event.preventDefault();
      event.stopPropagation();
    };
    around.addEventListener('keydown', onKey);
    return () => around.removeEventListener('keydown', onKey);
  }, [field, box, enabled]);
}

/** Lets a screen reader tell the highlighted entry, although the field has the focus. */
function useActiveOption(field: RefObject<HTMLTextAreaElement | null>, index: number | null): void {
  useEffect(() => {
    const area = field.current;
    if (area === null || index === null) return;
    area.setAttribute('aria-activedescendant', skillOptionId(index));
    return () => area.removeAttribute('aria-activedescendant');
  }, [field, index]);
}
