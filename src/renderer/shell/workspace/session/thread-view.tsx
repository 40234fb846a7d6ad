/*
 * Draws one chat: its messages or a welcome, what the agent waits for, the message field and a
 * line below it. Thread reads the messages from the thread runtime and takes the rest as props.
 * What parts deep inside the feed need, such as ways to open links, browser tabs and connectors,
 * goes down through contexts instead of through each component between. Props that Thread doesn't
 * name itself go on to the composer.
 */
import { type ComponentProps, type ReactNode, useMemo } from 'react';
import type { PresetDocument } from '../../../../contract/presets.ts';
import { LinkOpenerContext, type OpenLink } from '../../../answer/drawing/answer-link.tsx';
import { MessageComposer } from '../../../composer/message-composer.tsx';
import { TemporaryWelcome } from '../../../composer/temporary-signs.tsx';
import { type ConnectorHelp, ConnectorHelpContext } from '../../../connectors/connector-help.ts';
import type { ConnectorView } from '../../../connectors/connector-list.ts';
import { Button } from '../../../kit/button.tsx';
import { replaceFieldText } from '../../../kit/edit-field.ts';
import { messageField } from '../../../kit/focus-composer.ts';
import { mergeClasses } from '../../../kit/merge-classes.ts';
import { keepBelowToasts } from '../../../kit/toast-store.ts';
import { ImageViewer } from '../../../pictures/image-viewer.tsx';
import { PresetIcon } from '../../../presets/icons/preset-icon.tsx';
import { PresetWelcome } from '../../../presets/preset-welcome.tsx';
import { usePresetConnectionsSource } from '../../../presets/use-preset-connections.ts';
import type { ComposerSkill } from '../../../skills/skill-mentions.ts';
import { useComposer, useThread, useThreadRuntime } from '../../../thread-runtime/use-thread.ts';
import { Feed } from '../../../turn/feed/feed.tsx';
import { PlanScope } from '../../../turn/feed/plan-card.tsx';
import { ChatFind } from '../../../turn/find-in-chat/chat-find.tsx';
import { RefusedAccessBar } from '../../../turn/refusals/connector-refusals.tsx';
import { ReportProblemContext } from '../../../turn/status/turn-status-line.tsx';
import { BrowserJumpContext, type ShowBrowserTab } from '../../../turn/step-cards/step-card.tsx';
import { type SubtaskLoader, SubtaskLoaderContext } from '../../../turn/step-cards/use-subtask-run.ts';
import { type LiveTurn, NOTHING_LIVE } from '../../../turn/view/use-turn-view.ts';
import { type ContextColumn, ContextColumnLayout } from '../../layout/context-column.tsx';

/**
 * Takes in the props of the composer except its preset, which Thread makes itself from the
 * document below. The fields of a live turn may all be left out; NOTHING_LIVE then stands in for
 * each.
 */
interface ThreadProps extends Omit<ComponentProps<typeof MessageComposer>, 'preset'>, Partial<LiveTurn> {
  readonly header?: ReactNode;
  readonly contextColumn?: ContextColumn;
  /** It lives on another device. */
  readonly readOnly?: boolean;
  /** Nothing of it is kept. */
  readonly temporary?: boolean;
  /** It goes on with a chat of another device, of which the assistant knows nothing. */
  readonly continued?: boolean;
  /** Goes on with a read-only chat in one of this device. */
  readonly onContinueHere?: () => void;
  readonly connectors?: readonly ConnectorView[];
  /** That the chat was started from. */
  readonly preset?: PresetDocument | null;
  readonly loadSubtask?: SubtaskLoader | null;
  readonly onOpenConnector?: ConnectorHelp['open'] | undefined;
  readonly onShowBrowserTab?: ShowBrowserTab | undefined;
  readonly onOpenLinkInOrvanta?: OpenLink | undefined;
  /** Between the messages and the message field: what the agent waits for. */
  readonly decision?: ReactNode;
  /** Opens the report of a problem with this text. */
  readonly onReportProblem?: (context: string) => void;
}

/** Messages fade where they scroll out of view. In a zoomed window a wider one would cover the line beside it. */
const FADE = 'pointer-events-none absolute inset-x-px h-6 from-background';

/**
 * Shared empty lists keep the same identity from render to render. A default written as a literal
 * would be a new array each time, and the memoized connector help in ThreadExits would be made
 * anew with it.
 */
const NO_SKILLS: readonly ComposerSkill[] = [];
const NO_CONNECTORS: readonly ConnectorView[] = [];

/** The view of one chat: its messages and the composer under them. */
export function Thread({
  header,
  contextColumn,
  readOnly = false,
  temporary = false,
  continued = false,
  onContinueHere,
  connectors = NO_CONNECTORS,
  preset = null,
  loadSubtask = null,
  onOpenConnector,
  onShowBrowserTab,
  onOpenLinkInOrvanta,
  decision,
  onReportProblem,
  trouble = NOTHING_LIVE.trouble,
  decisionPending = NOTHING_LIVE.decisionPending,
  decisionCall = NOTHING_LIVE.decisionCall,
  browserHandover = NOTHING_LIVE.browserHandover,
  ...composer
}: ThreadProps) {
  // Only read here, not taken out of the rest: the feed and the composer both get the skills. The
  // empty default is for the feed alone.
  const { skills = NO_SKILLS } = composer;
  // Chooses between the welcome and the feed. The search in the chat, the subtask loader and the
  // plan scope are there only with messages.
  const empty = useThread(({ messages }) => messages.length === 0);
  // The composer wants a drawn icon where the document has only what names it. The copy is made
  // again only for another preset, and null stays null. The welcome gets the document itself.
  const presetSkills = useMemo(() => preset && { ...preset, icon: <PresetIcon name={preset.icon} /> }, [preset]);
  // Gathers the four values into one object for the feed. Its identity changes only when one of
  // them does, so a render for another reason, such as a new decision node, hands the feed the
  // same object.
  const live = useMemo(
    () => ({ trouble, decisionPending, decisionCall, browserHandover }),
    [trouble, decisionPending, decisionCall, browserHandover],
  );
  // A read-only chat gets the bar and loses the composer, while the place of the decision and the
  // line below stay. The element of the decision is in the page even when it is empty: the styles
  // around it look for it by its attribute and hide it while it has no content.
  return (
    <ReportProblemContext value={onReportProblem ?? null}>
      <ThreadExits
        connectors={connectors}
        onOpenConnector={onOpenConnector}
        onShowBrowserTab={onShowBrowserTab}
        onOpenLinkInOrvanta={onOpenLinkInOrvanta}
      >
        {readOnly && <ReadOnlyBar onContinueHere={onContinueHere} />}
        {header}
        <ContextColumnLayout column={contextColumn}>
          <div className="relative flex min-h-0 flex-1 flex-col">
            <div className={`${FADE} top-0 z-10 bg-linear-to-b`} />
            {!empty && <ChatFind />}
            {empty ? (
              <Welcome temporary={temporary} continued={continued} preset={preset} />
            ) : (
              <SubtaskLoaderContext value={loadSubtask}>
                <PlanScope decisionPending={decisionPending}>
                  <Feed connectors={connectors} skills={skills} live={live} readOnly={readOnly} />
                </PlanScope>
              </SubtaskLoaderContext>
            )}
            <div ref={keepBelowToasts} className="relative flex max-h-full shrink-0 flex-col px-4">
              <div className={`${FADE} bottom-full bg-linear-to-t`} />
              {/* A long draft makes room for what is to be decided. */}
              <div className="mx-auto flex min-h-0 w-full max-w-column flex-col has-[[data-decision-place]:not(:empty)]:[--beside-field:42rem]">
                <RefusedAccessBar />
                {/* The space around it is for its shadow. */}
                <div data-decision-place className="-mx-4 -mt-3 min-h-0 overflow-y-auto px-4 pt-3 empty:hidden">
                  {decision}
                </div>
                {!readOnly && <MessageComposer {...composer} preset={presetSkills} />}
                <LineBelowField readOnly={readOnly} />
              </div>
            </div>
          </div>
        </ContextColumnLayout>
        <ImageViewer />
      </ThreadExits>
    </ReportProblemContext>
  );
}

/** Whoever writes below an earlier variant would be surprised by where their message goes. */
function LineBelowField({ readOnly }: { readonly readOnly: boolean }) {
  const { thread } = useThreadRuntime();
  // The selector ignores the state it is handed and asks the thread itself; going through
  // useThread lets it be asked again when the thread changes. A read-only chat has no field to
  // write in, so there the answer is false without asking.
  const isEarlier = useThread(() => !readOnly && thread.showsEarlier());
  // One paragraph holds either sentence. It is a live region only while the warning stands, so
  // that screen readers can announce the warning but don't treat the usual hint as news.
  return (
    <p
      role={isEarlier ? 'status' : undefined}
      className={mergeClasses('py-2.5 text-center text-small text-muted-foreground', isEarlier && 'text-foreground')}
    >
      {isEarlier
        ? 'Это прежний вариант. Новое сообщение продолжит последний'
        : 'Модель может ошибаться — проверяйте важные ответы'}
    </p>
  );
}

/**
 * The three ways out are picked from the props of Thread, so their types can't drift apart.
 */
interface ThreadExitsProps extends Pick<ThreadProps, 'onOpenConnector' | 'onShowBrowserTab' | 'onOpenLinkInOrvanta'> {
  readonly connectors: readonly ConnectorView[];
  readonly children: ReactNode;
}

/** Where the person can get to from within a message. */
function ThreadExits({ connectors, children, ...exits }: ThreadExitsProps) {
  // A way out that wasn't given becomes null, the value by which the contexts below say that it
  // doesn't exist.
  const { onOpenConnector: open = null, onShowBrowserTab = null, onOpenLinkInOrvanta = null } = exits;
  const { state: preset, connect } = usePresetConnectionsSource();
  // A context renders its readers again whenever its value is another object. The memo keeps it
  // the same until the connectors, the opener or the preset's connections change.
  const help = useMemo(() => ({ views: connectors, open, connect, preset }), [connectors, open, connect, preset]);
  return (
    <ConnectorHelpContext value={help}>
      <BrowserJumpContext value={onShowBrowserTab}>
        <LinkOpenerContext value={onOpenLinkInOrvanta}>{children}</LinkOpenerContext>
      </BrowserJumpContext>
    </ConnectorHelpContext>
  );
}

/**
 * The prop has to be passed even when it is undefined. The button is drawn only with a function to
 * call, so a chat that can't be continued here shows the sentence alone.
 */
function ReadOnlyBar({ onContinueHere }: { onContinueHere: (() => void) | undefined }) {
  return (
    <div className="flex min-h-12 shrink-0 items-center justify-center gap-3 border-b border-border bg-muted py-1 pr-[calc(0.75rem+var(--header-controls-inset))] pl-[max(1.25rem,var(--sidebar-toggle-inset))] text-small">
      Чат с другого устройства — только чтение.
      {onContinueHere && (
        <Button look="outline" size="small" onClick={onContinueHere}>
          Продолжить здесь
        </Button>
      )}
    </div>
  );
}

/**
 * The order decides: temporary wins over a preset, and a preset over a continued chat. A temporary
 * chat started from a preset thus shows the temporary welcome, and the hint about the earlier talk
 * appears only when neither applies.
 */
function Welcome({ temporary, continued, preset }: Required<Pick<ThreadProps, 'temporary' | 'continued' | 'preset'>>) {
  if (temporary) return <TemporaryWelcome />;
  if (preset !== null) return <ComposerPresetWelcome preset={preset} />;
  return (
    <div className="flex min-h-0 flex-1 flex-col items-center justify-center-safe overflow-hidden px-4 text-center">
      <h2 className="text-greeting font-semibold tracking-tight">Чем помочь?</h2>
      <p className="mt-2 max-w-prose text-balance text-muted-foreground">
        {continued
          ? 'Ассистент не видит прежнего разговора: расскажите главное в первом сообщении.'
          : 'Рабочий ассистент — документы, анализ, письма, планирование и рутина.'}
      </p>
    </div>
  );
}

/**
 * A component of its own because it needs hooks, which Welcome couldn't call after its early
 * returns. It also keeps the subscription to the typed text here: the other welcomes don't follow
 * each keystroke.
 */
function ComposerPresetWelcome({ preset }: { preset: PresetDocument }) {
  const { composer } = useThreadRuntime();
  const fieldText = useComposer((state) => state.text);
  // The field is looked up when a message is picked, not while rendering. The composer's setter
  // goes along with it, and the text picked replaces what was written.
  const write = (message: string) => replaceFieldText(messageField(), message, composer.setText);
  return <PresetWelcome preset={preset} fieldText={fieldText} onPick={write} />;
}
