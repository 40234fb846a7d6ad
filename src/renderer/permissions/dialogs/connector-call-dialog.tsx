/*
 * Shows which connector tool the agent wants to call and with what arguments, and lets the person
 * allow it once, allow it from now on, or refuse. What can't be shown can't be allowed: without
 * the arguments the allowing buttons are disabled, while refusing stays possible.
 */
import ShieldQuestionMark from 'lucide-react/icons/shield-question-mark';
import { Button } from '../../kit/button.tsx';
import { GROUP_WORDS } from '../../wording/tool-approval.ts';
import { ExactText } from '../exact-text.tsx';
import { READING_HEIGHT, RequestDialog, type RequestDialogProps } from './request-dialog.tsx';

/**
 * Goes along with the refusal as its message, worded for the agent and not for the person.
 */
const CONNECTOR_DECLINED =
  'The person declined this action, so nothing was changed. Do not retry it; continue without it or ask the person.';

interface ConnectorCallDialogProps extends RequestDialogProps {
  /** Allows the tool from now on. */
  readonly onAlways: () => void;
}

/** Before the agent calls a connector's tool. */
export function ConnectorCallDialog({ request, busy, onReply, onAlways, onStop }: ConnectorCallDialogProps) {
  const { connectorCall, connectorAsk: verdict } = request;
  // Null means unknown, which differs from empty: a call with `{}` can be allowed, and only its
  // text box is left out.
  const known = connectorCall && !connectorCall.argumentsMissing ? connectorCall.arguments : null;
  // "Always" needs one definite tool to remember. If a connector has "a.b" and "a b", a call of
  // "a_b" fits both, `connectorVerdict` leaves `connectorId` null, and only "once" is offered.
  return (
    <RequestDialog
      icon={ShieldQuestionMark}
      title={verdict ? `Разрешить: ${verdict.connectorName} — ${verdict.tool}?` : 'Разрешить действие в коннекторе?'}
      wide
      busy={busy}
      onStop={onStop}
      onRefuse={() => onReply('reject', undefined, CONNECTOR_DECLINED)}
      allow={
        <>
          <Button look="primary" disabled={known === null} off={busy} onClick={() => onReply('once')}>
            Один раз
          </Button>
          {verdict && verdict.connectorId !== null && !verdict.alwaysAsk && (
            <Button look="outline" disabled={known === null} off={busy} onClick={onAlways}>
              Всегда
            </Button>
          )}
        </>
      }
    >
      {verdict && <p className="text-muted-foreground">{GROUP_WORDS[verdict.group]}</p>}
      {known === null && (
        <p role="alert">
          Не удалось показать, что именно хочет сделать ассистент, поэтому разрешить это действие нельзя.
        </p>
      )}
      {known !== null && Object.keys(known).length > 0 && (
        <ExactText
          aria-label="Что отправит ассистент"
          text={JSON.stringify(known, null, 2)}
          className={READING_HEIGHT}
        />
      )}
      {verdict?.alwaysAsk && (
        <p className="text-muted-foreground">
          Администратор требует спрашивать каждый раз, поэтому «Всегда» недоступно.
        </p>
      )}
    </RequestDialog>
  );
}
