/*
 * Draws the two-pane skill menu: rows on the left, the highlighted skill's description on the
 * right. It keeps neither the highlight nor the focus; the parent passes an index and handles the
 * keys, and the rows report mouse moves and clicks. That index counts through one flat list, the
 * preset's entries first and then the rest, while headings and dividers have no number. The
 * parent's key handling, the option ids and the description all rely on this one numbering.
 */
import FileText from 'lucide-react/icons/file-text';
import { type ComponentProps, memo, type ReactNode, useLayoutEffect, useMemo, useRef } from 'react';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { MenuDivider } from './menu-entries.tsx';
import { menuItems, type SkillMenuItem, type SkillMenuModel } from './slash-menu-model.ts';

const MENU_HINT = '↑↓ выбрать · Enter или Tab добавить · Esc закрыть';
const NO_DESCRIPTION = 'Описание не задано.';
const NOTHING_FOUND = 'Ничего не нашлось';

/** Of the layer around it. */
export const SKILL_MENU_CLASS =
  'max-h-[min(20rem,var(--radix-popover-content-available-height))] w-[min(34rem,var(--radix-popover-content-available-width))] overflow-hidden p-0';

/**
 * Option ids are built from this and the index alone, so whatever has the focus can name the
 * highlighted row without reaching into the menu.
 */
const LIST_ID = 'skill-menu-list';
/** For the field or the list that has the focus while a row is highlighted. */
export const skillOptionId = (index: number) => `${LIST_ID}-option-${index}`;

interface SkillMenuProps extends Omit<ComponentProps<'div'>, 'onChange'> {
  readonly model: SkillMenuModel;
  /** The row that Enter chooses. */
  readonly highlighted: number;
  readonly onHighlight: (index: number) => void;
  /**
   * Called for a click on a row in any state; what happens for a skill that is pending or off is
   * up to the caller.
   */
  readonly onChoose: (item: SkillMenuItem) => void;
}

/** Skills to choose from, with the description of the highlighted one. What else it takes goes to the list. */
export function SkillMenu({ model, highlighted, onHighlight, onChoose, ...list }: SkillMenuProps) {
  const items = useMemo(() => menuItems(model), [model]);
  const description = items[highlighted]?.description || NO_DESCRIPTION;
  const row = (item: SkillMenuItem, index: number) => (
    <SkillMenuRow key={item.name} {...{ item, index, onHighlight, onChoose }} highlighted={index === highlighted} />
  );
  const inPreset = model.preset?.entries.length ?? 0;
  return (
    <div data-skill-menu="" className="flex max-h-[inherit] flex-col">
      <div className="flex min-h-0 flex-1">
        <div
          id={LIST_ID}
          role="listbox"
          aria-label="Навыки"
          className="min-w-0 flex-3 scroll-py-1 overflow-y-auto overscroll-contain p-1 outline-none"
          {...list}
        >
          {items.length === 0 && <p className="px-2.5 py-1.5 text-muted-foreground">{NOTHING_FOUND}</p>}
          {model.preset && (
            // biome-ignore lint/a11y/useSemanticElements: a list of options has no fieldset
            <div role="group" aria-label={model.preset.title}>
              <Heading icon={model.preset.icon}>{model.preset.title}</Heading>
              {model.preset.entries.map(row)}
            </div>
          )}
          {inPreset > 0 && model.rest.length > 0 && <MenuDivider />}
          {model.rest.map((skill, place) => {
            // With two preset entries, the first of the rest has index 2. This must agree with the
            // order of menuItems, from which the item is taken below.
            const index = inPreset + place;
            const before = model.rest[place - 1];
            // Only neighbours are compared, so skills of one folder have to stand together, or the
            // heading would repeat. For folders A, A, none, none: the first gets the heading A,
            // the third a divider, the second and fourth nothing. Two skills without a folder
            // count as the same, since both ids are undefined.
            const sameFolder = place > 0 && skill.folder?.id === before?.folder?.id;
            const item = items[index];
            return (
              item && [
                !sameFolder && skill.folder && <Heading key={skill.folder.id}>{skill.folder.name}</Heading>,
                !sameFolder && !skill.folder && before && <MenuDivider key="others" />,
                row(item, index),
              ]
            );
          })}
        </div>
        <div className="min-w-0 flex-2 overflow-hidden border-l border-border px-3.5 py-2.5">
          <p title={description} className="line-clamp-5 min-h-[5lh] text-muted-foreground">
            {items.length > 0 && description}
          </p>
        </div>
      </div>
      <p aria-hidden="true" className="border-t border-border px-3.5 py-1.5 text-caption text-muted-foreground">
        {MENU_HINT}
      </p>
    </div>
  );
}

/**
 * Hidden from screen readers. The data attribute is not for styling: the row below finds its
 * heading by it.
 */
function Heading({ icon, children }: { readonly icon?: ReactNode; readonly children: ReactNode }) {
  return (
    <p
      aria-hidden="true"
      data-skill-heading=""
      className="flex items-center gap-1.5 truncate px-2.5 pt-2 pb-1 text-caption font-medium text-muted-foreground [&_svg]:size-3.5"
    >
      {icon}
      {children}
    </p>
  );
}

interface SkillMenuRowProps extends Pick<SkillMenuProps, 'onHighlight' | 'onChoose'> {
  readonly item: SkillMenuItem;
  readonly index: number;
  readonly highlighted: boolean;
}

/**
 * Moving the highlight from row 3 to row 4 renders just those two again, as long as the items and
 * both callbacks keep their identity. An inline callback from the parent would undo this.
 */
const SkillMenuRow = memo(function SkillMenuRow({
  item,
  index,
  highlighted,
  onHighlight,
  onChoose,
}: SkillMenuRowProps) {
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (!highlighted) return;
    // The first row of a group has the heading right before it in the DOM, because rows and
    // headings are siblings. An element put between or around them would break this lookup.
    const heading = element.current?.previousElementSibling;
    // Without this, going up to a group's first row would leave its heading cut off above the
    // edge. The row is scrolled after it, so the row has the last word if both don't fit.
    if (heading?.matches('[data-skill-heading]')) heading.scrollIntoView({ block: 'nearest' });
    element.current?.scrollIntoView({ block: 'nearest' });
  }, [highlighted]);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: whatever has the focus takes the keys
    // biome-ignore lint/a11y/useFocusableInteractive: whatever has the focus names the highlighted row
    <div
      ref={element}
      id={skillOptionId(index)}
      role="option"
      aria-selected={highlighted}
      aria-disabled={item.state === 'pending' || undefined}
      onClick={() => onChoose(item)}
      onMouseMove={() => onHighlight(index)}
      className={mergeClasses(
        'flex h-8 cursor-default items-center gap-2 rounded-control px-2.5 select-none [content-visibility:auto]',
        highlighted && 'bg-muted',
      )}
    >
      <FileText aria-hidden="true" size={16} className="shrink-0 text-muted-foreground" />
      <span className={`min-w-0 flex-1 truncate ${item.state === 'ready' ? '' : 'text-muted-foreground'}`}>
        {item.name}
      </span>
      <span className="max-w-[45%] shrink-0 truncate text-caption text-muted-foreground">
        <RowEnd item={item} />
      </span>
    </div>
  );
});

function RowEnd({ item }: { readonly item: SkillMenuItem }) {
  // The underlined word is plain text, not a control of its own: a click on it bubbles to the row
  // and ends in onChoose.
  switch (item.state) {
    case 'ready':
      return item.area;
    case 'pending':
      return 'включается…';
    case 'off':
      return (
        <>
          выключен · <span className="underline">включить</span>
        </>
      );
  }
}
