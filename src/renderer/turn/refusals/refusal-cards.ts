import type { ConnectorView } from '../../connectors/connector-list.ts';
import { type ConnectorRefusal, readRefusal } from '../../connectors/connector-refusal.ts';
import { readOnce } from '../../state/unchanged.ts';
import type { MessagePart } from '../../thread-runtime/thread-message.ts';
import { spelled } from '../steps/wording/phrases.ts';

/** What the person reads of a connector that refused the agent, and what they can do about it. */
export interface RefusalCard extends Pick<ConnectorRefusal, 'slug' | 'kind'>, RefusalWording {
  readonly connector: string;
  readonly tool: string;
  /** The connector that the action is about; null where there is nothing to open. */
  readonly connectId: string | null;
}

interface RefusalWording {
  readonly words: string;
  /** Null where the person can't mend it. */
  readonly action: string | null;
  /** The person is told of it beside the composer as well. */
  readonly raisesBar: boolean;
}

const NOT_CONNECTED = 'Коннектор работает под личным аккаунтом, а ваш не подключён — агент к нему не ходил.';
const NOT_APPROVED =
  'Этот инструмент агенту не отдан: так решил администратор сервера — доступ сняли, коннектор выключили или одобрение отозвали.';
const REFRESH_FAILED =
  'Доступ к коннектору пора было продлить, и продлить его не удалось. Подключать заново незачем — попробуйте позже, а если повторяется, скажите администратору.';
const ACCESS_REFUSED = 'Сервис коннектора отверг доступ, с которым агент к нему пришёл.';
const WHOEVER_IT_IS = 'Если коннектор личный, подключите его заново; если общий — позовите администратора.';
const SHARED_KEY = 'Ключ у коннектора общий, и поправит его администратор.';
const OWN_ACCESS = 'Подключите коннектор заново — прежний доступ больше не работает.';

function wordingOf(kind: ConnectorRefusal['kind'], view: ConnectorView | null): RefusalWording {
  const told = { action: null, raisesBar: false };
  switch (kind) {
    case 'not_connected':
      return { ...told, words: NOT_CONNECTED, action: 'Подключить' };
    case 'not_approved':
      return { ...told, words: NOT_APPROVED };
    case 'refresh_failed':
      return { ...told, words: REFRESH_FAILED };
    case 'access_refused':
      if (!view) return { ...told, words: `${ACCESS_REFUSED} ${WHOEVER_IT_IS}` };
      if (view.authMode === 'shared') return { ...told, words: `${ACCESS_REFUSED} ${SHARED_KEY}` };
      return { words: `${ACCESS_REFUSED} ${OWN_ACCESS}`, action: 'Подключить заново', raisesBar: true };
  }
}

function refusalCard({ slug, kind, tool }: ConnectorRefusal, views: readonly ConnectorView[]): RefusalCard {
  const view = views.find((known) => known.slug === slug) ?? null;
  const wording = wordingOf(kind, view);
  return {
    slug,
    kind,
    connector: view?.name ?? slug,
    tool: view?.tools.find(({ name }) => name === tool)?.description ?? spelled(tool),
    ...wording,
    connectId: wording.action === null ? null : (view?.id ?? null),
  };
}

/** What the connectors refused in one answer: each says the same thing only once. */
export function refusalCards(parts: readonly MessagePart[], views: readonly ConnectorView[]): readonly RefusalCard[] {
  return firstOfEach(refusalsIn(parts), ({ slug, kind }) => `${slug}:${kind}`).map((refusal) =>
    refusalCard(refusal, views),
  );
}

/** The connectors of a whole thread that the person must connect anew; the first refusal of each decides. */
export function collidedAccess(
  parts: readonly MessagePart[],
  views: readonly ConnectorView[],
): readonly (readonly [connectId: string, card: RefusalCard])[] {
  return firstOfEach(refusalsIn(parts), ({ slug }) => slug).flatMap((refusal) => {
    const card = refusalCard(refusal, views);
    return card.raisesBar && card.connectId !== null ? [[card.connectId, card] as const] : [];
  });
}

const refusalIn = (part: MessagePart) =>
  part.type === 'tool-call' ? readRefusal(part.toolName, part.result, part.isError) : null;

const refusalsIn = (parts: readonly MessagePart[]) => parts.flatMap((part) => refusalIn(part) ?? []);

/** The calls of one answer that connectors refused. A whole thread is looked through with each new word. */
export const refusedCalls = readOnce((parts: readonly MessagePart[]) => parts.filter(refusalIn));

function firstOfEach<Item>(items: readonly Item[], keyOf: (item: Item) => string): readonly Item[] {
  const first = new Map<string, Item>();
  for (const item of items) if (!first.has(keyOf(item))) first.set(keyOf(item), item);
  return [...first.values()];
}
