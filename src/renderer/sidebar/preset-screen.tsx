/*
 * Shows the chats of one preset as a searchable list on a cover screen. The search and the
 * preset's section go to useListedChats, and the rows it gives are both drawn and published to a
 * visible order, which ChatRowsScope receives along with the actions. The order has to be arranged
 * before its rows count for anyone who reads it.
 */
import { useLayoutEffect, useState } from 'react';
import type { PresetDocument } from '../../contract/presets.ts';
import { THREAD_LIST_QUERY_MAX } from '../../contract/thread-limits.ts';
import type { LocalSession } from '../../shared/engine-session.ts';
import { CoverScreen } from '../cover/cover-screen.tsx';
import { Button } from '../kit/button.tsx';
import { SearchField } from '../kit/search-field.tsx';
import { PresetIcon } from '../presets/icons/preset-icon.tsx';
import { useListedChats } from './all-chats/listed-chats.ts';
import { ChatRow } from './list/chat-row.tsx';
import { ChatRowsScope } from './list/chat-rows.tsx';
import { createVisibleOrder } from './list/visible-order.ts';
import { presetSection, useBornPresetChatIds } from './queries/preset-chats.ts';
import { DEFAULT_ORDER } from './rows/merge-thread-rows.ts';
import type { OpenTarget } from './rows/sidebar-row.ts';

interface PresetScreenProps {
  readonly presetId: string;
  readonly preset: PresetDocument;
  /** Null while no chat is open that others could know. */
  readonly activeId: string | null;
  /** The chats of this device. */
  readonly local: readonly LocalSession[];
  readonly onOpen: (target: OpenTarget) => void;
  /** Begins one from the preset. */
  readonly onNewChat: () => void;
  readonly onClose: () => void;
  /** The open chat is being deleted. */
  readonly onActiveDeleted: () => void;
}

/** The chats that were started from a preset. */
export function PresetScreen({ presetId, preset, activeId, local, onNewChat, onClose, ...actions }: PresetScreenProps) {
  // What the field holds right now. The message about an empty list quotes typed from the hook
  // instead.
  const [search, setSearch] = useState('');
  // The ids of chats begun from the preset on this device are passed as well, because the server's
  // section may lack them.
  const { rows, list, typed, isLagging } = useListedChats({
    ...{ search, local, filter: 'active', order: DEFAULT_ORDER },
    section: presetSection(presetId),
    unlisted: useBornPresetChatIds(presetId),
  });
  // Made once, so that those who watch the order keep the same object across renders. The preset
  // is its only section; if it weren't arranged, visibleRows would give nothing.
  const [order] = useState(() => {
    const made = createVisibleOrder();
    made.arrange([presetId]);
    return made;
  });
  // A layout effect runs before the browser paints, as publish demands. Nothing folds here, so
  // that list is empty.
  useLayoutEffect(() => order.publish(presetId, { shown: rows, folded: [] }), [order, presetId, rows]);
  // No rows means no chats only once an answer for the present search is in. Until then the list
  // stays empty without a message, so a search isn't called fruitless too early.
  const isAnswered = list.data !== undefined && !isLagging;

  return (
    <CoverScreen
      title={preset.title}
      icon={<PresetIcon name={preset.icon} />}
      activeId={activeId}
      onClose={onClose}
      action={
        <Button look="outline" size="small" onClick={onNewChat}>
          Новый чат
        </Button>
      }
      head={
        <SearchField
          label="Поиск по чатам пресета"
          placeholder="Поиск по названию"
          maxLength={THREAD_LIST_QUERY_MAX}
          value={search}
          onChange={setSearch}
          autoFocus
        />
      }
    >
      {rows.length === 0 && isAnswered && (
        <p className="wrap-anywhere text-muted-foreground">
          {typed === '' ? 'Чатов этого пресета пока нет.' : `Ничего не найдено по «${typed}»`}
        </p>
      )}
      <ChatRowsScope activeId={activeId} order={order} onNewChat={onNewChat} {...actions}>
        <ul aria-label="Чаты пресета" aria-busy={isLagging} className="-mx-2.5">
          {rows.map((row) => (
            <ChatRow key={row.id} row={row} active={row.id === activeId} />
          ))}
        </ul>
      </ChatRowsScope>
    </CoverScreen>
  );
}
