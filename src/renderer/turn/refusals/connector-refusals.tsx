/*
 * Shows refused connector calls in two places: as cards within an answer, and as bars for access
 * that has to be connected anew. Both take the known connectors and the function that opens one
 * from useConnectorHelp, and leave the choice of refusals to refusal-cards.ts. While an answer is
 * running, its cards are also reported to the preset connections source.
 */
import Plug from 'lucide-react/icons/plug';
import { useEffect, useEffectEvent, useState } from 'react';
import { type ConnectorHelp, useConnectorHelp } from '../../connectors/connector-help.ts';
import { Button } from '../../kit/button.tsx';
import { focusComposer } from '../../kit/focus-composer.ts';
import { usePresetConnectionsSource } from '../../presets/use-preset-connections.ts';
import { useMessage, useThread } from '../../thread-runtime/use-thread.ts';
import { collidedAccess, type RefusalCard, refusalCards, refusedCalls } from './refusal-cards.ts';

/** The connectors that refused the agent in the current answer. */
export function ConnectorRefusals() {
  const { content, status } = useMessage((message) => message);
  const { views, open } = useConnectorHelp();
  const cards = refusalCards(content, views);
  usePresetRefusals(cards, status?.type === 'running');
  // The key is unique because refusalCards keeps one card for each pair of slug and kind.
  return cards.map((card) => <ConnectorRefusalCard key={`${card.slug}:${card.kind}`} card={card} onConnect={open} />);
}

/** The chat's preset learns at once which of its connectors don't work any more. */
function usePresetRefusals(cards: readonly RefusalCard[], running: boolean): void {
  const { refused } = usePresetConnectionsSource();
  // Reads the cards of the latest render, so the effect needn't depend on an array that is built
  // anew each time.
  const report = useEffectEvent(() => cards.forEach(refused));
  // A string is compared by value, so the effect runs again only when a card's kind, slug or id
  // changes, or when running does.
  const told = cards.map(({ kind, slug, connectId }) => `${kind} ${slug} ${connectId}`).join('\n');
  useEffect(() => {
    // A finished answer reports nothing. When a further card comes, the earlier ones are reported
    // again with it.
    if (running && told !== '') report();
  }, [running, told]);
}

interface ConnectorRefusalCardProps {
  readonly card: RefusalCard;
  readonly onConnect: ConnectorHelp['open'];
}

function ConnectorRefusalCard({ card, onConnect }: ConnectorRefusalCardProps) {
  const { connector, tool, words, action, connectId } = card;
  const title = `${connector} · ${tool}`;
  return (
    <div
      data-connector-refusal={card.kind}
      className="flex gap-2 rounded-card border border-border bg-card px-3 py-2.5 text-small"
    >
      <Plug aria-hidden="true" size={15} className="mt-0.5 shrink-0 text-muted-foreground" />
      <div className="min-w-0">
        <p title={title} className="truncate font-medium">
          {title}
        </p>
        <p className="text-muted-foreground">{words}</p>
        {action !== null && connectId !== null && onConnect && (
          <Button look="outline" size="small" className="mt-2" onClick={() => onConnect(connectId)}>
            {action}
          </Button>
        )}
      </div>
    </div>
  );
}

/** Tells beside the composer which connectors have to be connected anew, until the person has taken note. */
export function RefusedAccessBar() {
  const { views, open: onConnect } = useConnectorHelp();
  const messages = useThread((state) => state.messages);
  const [dismissed, setDismissed] = useState<readonly string[]>([]);
  // The hooks stand above this return, so their order is the same with and without a handler.
  if (!onConnect) return null;
  const refused = collidedAccess(
    messages.flatMap(({ content }) => refusedCalls(content)),
    views,
  );
  const dismiss = (connectId: string) => {
    setDismissed([...dismissed, connectId]);
    focusComposer();
  };
  // A dismissal holds for the connector, not for one refusal: if it refuses again, its bar stays
  // away for as long as this component is mounted.
  return refused
    .filter(([connectId]) => !dismissed.includes(connectId))
    .map(([connectId, { connector }]) => (
      <div
        key={connectId}
        role="status"
        className="mb-2 flex flex-wrap items-center gap-2 rounded-card border border-border bg-card px-3 py-2 text-small"
      >
        <p className="min-w-0 flex-1 basis-60">
          Доступ к «{connector}» больше не принимают — агент попробовал им воспользоваться и не смог.
        </p>
        <Button look="outline" size="small" onClick={() => onConnect(connectId)}>
          Подключить заново
        </Button>
        <Button size="small" onClick={() => dismiss(connectId)}>
          Понятно
        </Button>
      </div>
    ));
}
