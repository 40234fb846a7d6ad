import { type ReactNode, useState } from 'react';
import { shownName } from '../../../shared/hidden-characters.ts';
import type { FailedDocument } from '../../composer/attachments/message-preparation.ts';
import { type EngineRecord, recordsOf, textOf } from '../../engine/engine-record.ts';
import { Button } from '../../kit/button.tsx';
import { focusComposer } from '../../kit/focus-composer.ts';
import { bridge } from '../../page-bridge.ts';
import { useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { outgoingSend } from '../following/outgoing-send.ts';

interface FailedDocuments {
  readonly sessionID: string;
  readonly failed: readonly FailedDocument[];
}

interface RefusedTables {
  readonly sessionID: string;
  readonly tables: readonly { readonly title: string; readonly why: string }[];
}

/** What a message's wait on its files asks the person, by the arguments of its step; null when it's something else. */
export function readFailedDocuments(args: EngineRecord | undefined): FailedDocuments | null {
  const sessionID = textOf(args?.sessionID);
  if (args?.stage !== 'document-failed' || sessionID === null || !Array.isArray(args.failed)) return null;
  const failed = recordsOf(args.failed).map(({ name, reason }) => ({
    name: textOf(name) ?? '',
    reason: textOf(reason) ?? '',
  }));
  return { sessionID, failed };
}

export function readRefusedTables(args: EngineRecord | undefined): RefusedTables | null {
  const sessionID = textOf(args?.sessionID);
  if (args?.stage !== 'refused' || sessionID === null || !Array.isArray(args.tables)) return null;
  const tables = recordsOf(args.tables).map(({ title, why }) => ({
    title: textOf(title) ?? '',
    why: textOf(why) ?? '',
  }));
  return { sessionID, tables };
}

export function DocumentsFailedCard({ sessionID, failed }: FailedDocuments) {
  return (
    <DecisionCard
      data-documents-failed=""
      goOn="Продолжить без файла"
      onGoOn={async () => outgoingSend(sessionID)?.continueWithoutFiles()}
    >
      {failed.map(({ name, reason }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and two files may have one name
        <li key={index}>
          <span className="text-muted-foreground">{shownName(name)}: </span>
          {reason}
        </li>
      ))}
    </DecisionCard>
  );
}

export function TablesRefusalCard({ sessionID, tables }: RefusedTables) {
  return (
    <DecisionCard
      data-tables-refusal=""
      goOn="Работать с частями"
      onGoOn={() => bridge().chat.workWithParts(sessionID)}
      consequence="С частями ассистент посчитает только по ним, итогом всей таблицы это не будет."
    >
      {tables.map(({ why }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two tables may have one fault
        <li key={index}>{shownName(why)}</li>
      ))}
    </DecisionCard>
  );
}

interface DecisionCardProps {
  readonly goOn: string;
  readonly onGoOn: () => Promise<void>;
  readonly consequence?: string;
  /** What is wrong, a line for each. */
  readonly children: ReactNode;
}

/** A message waits until the person lets it go as it is, or takes it back. */
function DecisionCard({ goOn, onGoOn, consequence, children, ...marks }: DecisionCardProps) {
  const cancel = useCancelTurn();
  const [decided, setDecided] = useState(false);
  const decide = () => {
    setDecided(true);
    focusComposer();
    onGoOn().catch(() => setDecided(false));
  };
  return (
    <section
      aria-label="Сообщение ждёт вашего решения"
      className="mb-3 flex flex-col gap-2 rounded-card border border-border bg-card px-3 py-2.5 text-small wrap-anywhere"
      {...marks}
    >
      <ul className="flex flex-col gap-1">{children}</ul>
      {consequence && <p className="text-muted-foreground">{consequence}</p>}
      <div className="flex flex-wrap gap-2">
        <Button look="primary" size="small" off={decided} onClick={decide}>
          {goOn}
        </Button>
        <Button look="outline" size="small" onClick={cancel}>
          Отменить
        </Button>
      </div>
    </section>
  );
}

/** Stops the running answer as the composer does. The pressed button disappears, so the focus goes to the composer. */
export function useCancelTurn(): () => void {
  const { thread } = useThreadRuntime();
  return () => {
    thread.cancel();
    focusComposer();
  };
}
