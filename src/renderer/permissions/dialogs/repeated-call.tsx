/*
 * Tells which call is being repeated, by its name and what it is given. `callOf` works both out
 * from the request, and the component shows the name alone when there are no arguments to print.
 */
import type { JsonObject } from '../../../contract/json-object.ts';
import { describeTool } from '../../turn/steps/wording/step-wording.ts';
import { ExactText } from '../exact-text.tsx';
import type { PermissionRequest } from '../permission-request.ts';
import { READING_HEIGHT } from './request-dialog.tsx';

/** Which call the agent makes again and again, by the name that its step has in the chat. */
export function RepeatedCall({ request }: { readonly request: PermissionRequest }) {
  const told = callOf(request);
  if (!told) return <p>Какое именно, узнать не удалось.</p>;
  const { name, given } = told;
  return (
    <>
      <p className="font-semibold wrap-anywhere">{name}</p>
      {given && Object.keys(given).length > 0 && (
        <ExactText aria-label="С чем" text={JSON.stringify(given, null, 2)} className={READING_HEIGHT} />
      )}
    </>
  );
}

function callOf({ connectorAsk, connectorCall, repeatedCall }: PermissionRequest) {
  // A connector's call comes first and is named like «Почта — send». Arguments that are marked as
  // missing become null, so no empty block stands for them.
  if (connectorAsk) {
    const given: JsonObject | null = connectorCall?.argumentsMissing ? null : connectorAsk.arguments;
    return { name: `${connectorAsk.connectorName} — ${connectorAsk.tool}`, given };
  }
  if (!repeatedCall) return null;
  const { tool, input } = repeatedCall;
  // A `read` of `/srv/a.md` gives «Читаю «a.md»». No connectors or documents are passed, so the
  // words rest on the tool and its input.
  return { name: describeTool(tool, input, { connectors: [], documents: new Map() }).present, given: input };
}
