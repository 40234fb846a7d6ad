/*
 * Draws the heading of a sidebar section and carries out what can be done from it: folding,
 * renaming and deleting a group, beginning a chat in it and dropping chats on it. Renaming and
 * deleting are local states set from the section's menu; the edits themselves go through the query
 * client. Both remove the element that had the focus, so each ends by sending the focus to a
 * section header, found through the data attribute that the title carries.
 */
import { useQueryClient } from '@tanstack/react-query';
import Plus from 'lucide-react/icons/plus';
import { type ReactNode, useRef, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { Chevron } from '../../kit/chevron.tsx';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { focusTaken } from '../../kit/focus-return.ts';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { deleteGroup, renameGroup } from '../edits/group-edits.ts';
import { ColorSwatch } from '../groups/group-colors.ts';
import type { SectionView } from '../view/sidebar-view.ts';
import { sidebarView } from '../view/sidebar-view-store.ts';
import { GroupNameInput } from './group-name-input.tsx';
import { type GroupPlace, SectionMenu } from './section-menu.tsx';
import { useDropTarget } from './use-drop-target.ts';
import { UNGROUPED_SECTION } from './use-section-rows.ts';

/** Begins a new chat in a folder, in a group, in both or in neither. */
export type NewChatIn = (folder: string | null, groupId: string | null) => void;

interface SectionHeaderProps {
  readonly section: string;
  readonly title: string;
  /**
   * Null for sections that are no group; the group's button, rename field and delete dialog are
   * then left out.
   */
  readonly place: GroupPlace | null;
  readonly view: SectionView;
  readonly collapsed: boolean;
  readonly onNewChatIn: NewChatIn;
  /** What there is to know of a folded section. */
  readonly children: ReactNode;
}

/** Chats can be dropped on it. */
export function SectionHeader({ section, title, place, view, collapsed, onNewChatIn, children }: SectionHeaderProps) {
  const cache = useQueryClient();
  const [isRenaming, setRenaming] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  const { isOver, handlers } = useDropTarget(section);
  const group = place?.group;

  // Runs once per edit, with null when the name is to stay. The field is taken away in either
  // case, so the focus returns to the header in both.
  const rename = (name: string | null) => {
    setRenaming(false);
    if (group && name !== null) renameGroup(cache, group.id, name);
    focusSectionHeader(section);
  };

  return (
    <div
      {...handlers}
      className={mergeClasses(
        'group/header flex h-8 items-center gap-0.5 rounded-control pr-1',
        isOver && 'bg-primary/10 outline-2 outline-primary -outline-offset-2',
      )}
    >
      {group && isRenaming ? (
        <span className="flex min-w-0 flex-1 items-center pl-2.5">
          <ColorSwatch color={group.color} />
          <GroupNameInput initial={group.name} onDone={rename} />
        </span>
      ) : (
        <SectionTitle section={section} title={title} place={place} collapsed={collapsed} />
      )}
      <HeaderButtons>
        {group && !isRenaming && (
          <HeaderButton
            label={`Новый чат в группе ${title}`}
            hint="Новый чат в этой группе"
            onPress={() => onNewChatIn(null, group.id)}
          />
        )}
        <SectionMenu
          section={section}
          title={title}
          view={view}
          place={place}
          onRename={() => setRenaming(true)}
          onDelete={() => setDeleting(true)}
        />
      </HeaderButtons>
      {children}
      {group && isDeleting && <DeleteGroup section={section} group={group} onClose={() => setDeleting(false)} />}
    </div>
  );
}

const TITLE =
  'flex h-full min-w-0 flex-1 items-center gap-2 rounded-control px-2.5 text-left font-medium text-small -outline-offset-2';

function SectionTitle({
  section,
  title,
  place,
  collapsed,
}: Pick<SectionHeaderProps, 'section' | 'title' | 'place' | 'collapsed'>) {
  // This section's title doesn't fold, so it is plain text. The negative tab index keeps it out of
  // the tab order but lets it receive the focus from code, as after a group is deleted.
  if (section === UNGROUPED_SECTION) {
    return (
      <h2 data-section-header={section} tabIndex={-1} className={TITLE}>
        {title}
      </h2>
    );
  }
  // The mark for finding the header is on the button, not on the heading, so a returned focus
  // lands on something that can be pressed.
  return (
    <h2 className="h-full min-w-0 flex-1">
      <button
        type="button"
        data-section-header={section}
        title={place?.group.name}
        aria-expanded={!collapsed}
        onClick={() => sidebarView().setCollapsed(section, !collapsed)}
        className={mergeClasses(TITLE, 'w-full')}
      >
        {place && <ColorSwatch color={place.group.color} />}
        <span className="truncate">{title}</span>
        <Chevron open={!collapsed} />
      </button>
    </h2>
  );
}

/** They take room only while they are seen; until then they lie over the end of the name. */
export function HeaderButtons({ children }: { readonly children: ReactNode }) {
  // An open menu inside keeps the buttons wide by its state attribute, since the pointer and the
  // focus may both have left the header by then.
  return (
    <span className="flex w-0 shrink-0 justify-end gap-0.5 *:shrink-0 group-focus-within/header:w-auto group-hover/header:w-auto has-data-[state=open]:w-auto">
      {children}
    </span>
  );
}

interface HeaderButtonProps {
  readonly label: string;
  readonly hint: string;
  readonly onPress: () => void;
}

/** Begins a chat in what it stands beside. */
export function HeaderButton({ label, hint, onPress }: HeaderButtonProps) {
  // Hidden by opacity and not removed, so the keyboard can still reach it; the focus inside the
  // header then makes it visible.
  return (
    <Button
      aria-label={label}
      title={hint}
      size="icon"
      onClick={onPress}
      className="size-6 text-muted-foreground opacity-0 transition-none group-focus-within/header:opacity-100 group-hover/header:opacity-100"
    >
      <Plus size={16} />
    </Button>
  );
}

interface DeleteGroupProps {
  readonly section: string;
  readonly group: GroupPlace['group'];
  readonly onClose: () => void;
}

/**
 * Asks before deleting and decides where the focus goes afterwards: back to this section if
 * cancelled, to the ungrouped chats if confirmed.
 */
function DeleteGroup({ section, group, onClose }: DeleteGroupProps) {
  const cache = useQueryClient();
  /** Where the keyboard goes on. */
  const next = useRef(section);
  const confirm = () => {
    // Set before closing, because the dialog asks for the place on its way out and the group's own
    // header is about to go.
    next.current = UNGROUPED_SECTION;
    onClose();
    // Not awaited: the dialog is closed already, which is also why it never shows itself as busy.
    void deleteGroup(cache, group.id);
  };
  return (
    <ConfirmDialog
      title="Удалить группу?"
      body={`“${group.name}” будет удалена, чаты вернутся в «Чаты»`}
      confirmLabel="Удалить"
      cancelLabel="Отмена"
      busy={false}
      destructive
      onConfirm={confirm}
      onCancel={onClose}
      returnFocus={() => focusSectionHeader(next.current)}
    />
  );
}

/** Once what had the focus is gone, and unless the person has gone on elsewhere. */
export function focusSectionHeader(section: string, options?: FocusOptions): void {
  // The timer puts this off until the current event's work is over, so a field or dialog that is
  // being removed no longer holds the focus and its replacement can be found.
  setTimeout(() => {
    // Asked inside the timer, not before it, so that a focus moved in the meantime is respected.
    if (focusTaken()) return;
    // The section is escaped because it goes into a quoted selector. If no such header is in the
    // page, nothing happens.
    document.querySelector<HTMLElement>(`[data-section-header="${CSS.escape(section)}"]`)?.focus(options);
  });
}
