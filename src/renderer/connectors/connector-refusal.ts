/*
 * Turns the failed result of a connector's tool into a typed refusal, and gives null when the code
 * or the tool name isn't recognised.
 */
import { type ConnectorToolName, connectorToolOf } from '../../shared/connector-call.ts';

export interface ConnectorRefusal extends ConnectorToolName {
  readonly kind: 'not_connected' | 'not_approved' | 'access_refused' | 'refresh_failed';
}

const KINDS = new Map<string | undefined, ConnectorRefusal['kind']>([
  ['connector_not_connected', 'not_connected'],
  ['tool_not_available', 'not_approved'],
  ['unauthorized', 'access_refused'],
  ['connector_refresh_failed', 'refresh_failed'],
]);

/** The person's or the organisation's side of a connector is to blame, not the call. */
export function readRefusal(
  toolName: string,
  result: string | undefined,
  isError: boolean | undefined,
): ConnectorRefusal | null {
  // The code must open the text: `unauthorized: 401` gives `unauthorized`, while `Error
  // unauthorized: 401` doesn't match, so the lookup finds nothing. A missing result counts as
  // empty text.
  const kind = isError && KINDS.get(/^([a-z_]+):/.exec(result ?? '')?.[1]);
  const name = connectorToolOf(toolName);
  return kind && name ? { kind, ...name } : null;
}
