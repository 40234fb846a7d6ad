/*
 * Lays the chat list out as sections: one for pinned chats, one for each group, and one for the
 * ungrouped chats. The groups become specs, whose ids go to the shared `order`; the sections get
 * that same `order`, and the rows it holds tell whether there is anything to see. Connection news
 * comes back from the sections through `onConnection` and picks the notice above them.
 */
import { useIsFetching } from '@tanstack/react-query';
import { useEffect, useLayoutEffect, useMemo, useState } from 'react';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import { THREAD_SECTION_GROUP_PREFIX } from '../../../contract/thread-section-prefixes.ts';
import { useSelected } from '../../state/observable.ts';
import { useGroupsBeingDeleted } from '../edits/group-edits.ts';
import { useThreadGroups } from '../queries/chat-groups.ts';
import { type ListConnection, OFFLINE_NOTICE } from '../queries/list-connection.ts';
import { SERVER_THREADS_KEY } from '../queries/server-threads.ts';
import { sidebarView } from '../view/sidebar-view-store.ts';
import { type SectionInputs, type SectionSpec, SidebarSection } from './sidebar-section.tsx';
import { UNGROUPED_SECTION } from './use-section-rows.ts';

/** All chats: the pinned ones, group by group, and the others. */
export function SidebarSections(inputs: SectionInputs) {
  const { order } = inputs;
  const { groups, loaded, failed } = useThreadGroups();
  const deleted = useGroupsBeingDeleted();
  const [connection, setConnection] = useState<ListConnection>('online');
  const isOnline = connection === 'online';
  const sections = useMemo(() => sectionsOf(groups), [groups]);

  useLayoutEffect(() => order.arrange(sections.map(({ id }) => id)), [order, sections]);
  useEffect(() => {
    // Waits for `loaded`, since before that an empty `groups` doesn't mean that there are none.
    // The ids get the same prefix as the sections' own, so that both name the same thing.
    if (loaded) sidebarView().forgetGroups([...groups.map(({ id }) => id), ...deleted].map(sectionOfGroup));
  }, [loaded, groups, deleted]);

  const hasRows = useSelected(order, (state) =>
    [...state.sections.values()].some(({ shown, folded }) => shown.length + folded.length > 0),
  );
  const arriving = useIsFetching({ queryKey: SERVER_THREADS_KEY, predicate: ({ state }) => state.data === undefined });
  // Having no rows isn't enough: a list being fetched with no data yet, groups neither loaded nor
  // failed, or a lost connection all leave it open whether there are chats.
  const isAllEmpty = !hasRows && arriving === 0 && (loaded || failed) && isOnline;

  return (
    <>
      {!isOnline && <Notice text={OFFLINE_NOTICE[connection]} />}
      {isOnline && failed && <Notice text="Не удалось загрузить группы — попробуем ещё раз" />}
      {sections.map((spec) => (
        <SidebarSection key={spec.id} {...inputs} spec={spec} isAllEmpty={isAllEmpty} onConnection={setConnection} />
      ))}
    </>
  );
}

const sectionOfGroup = (id: string) => THREAD_SECTION_GROUP_PREFIX + id;

/**
 * A single group is both first and last, as its index 0 equals length - 1. The two fixed sections
 * have no place among the groups.
 */
function sectionsOf(groups: readonly ThreadGroupView[]): readonly SectionSpec[] {
  return [
    { id: 'pinned', title: 'Закреплённые', place: null },
    ...groups.map((group, index) => ({
      id: sectionOfGroup(group.id),
      title: group.name,
      place: { group, isFirst: index === 0, isLast: index === groups.length - 1 },
    })),
    { id: UNGROUPED_SECTION, title: 'Чаты', place: null },
  ];
}

function Notice({ text }: { readonly text: string }) {
  return (
    <p role="status" className="px-2.5 py-1.5 text-caption text-muted-foreground">
      {text}
    </p>
  );
}
