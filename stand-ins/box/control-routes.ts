import { z } from 'zod';
import type { Routes } from '../local-server.ts';
import type { ToolService } from '../tool-service/tool-service.ts';
import type { RouteMaker } from './checked-routes.ts';
import { type FaultSwitch, faultSchema } from './fault-switch.ts';
import type { RequestList } from './request-list.ts';

export const CONTROL_PATH = '/control';

const controlSchema = z.strictObject({
  route: z.string().regex(/^(\*|[A-Z]+) \/[\w./{}*-]*(#[\w/]+)?$/),
  fault: faultSchema,
  times: z.int().min(1).exactOptional(),
});

const toolChangeSchema = z.strictObject({ tool: z.string(), description: z.string().nullable() });
const tokenEndSchema = z.strictObject({ tokens: z.enum(['renew', 'sign in again']) });

/** Does from outside what tests do by function: POST sets a fault, DELETE mends all, GET lists the requests so far. */
export function controlRoutes(routes: RouteMaker, { fail, mendAll }: FaultSwitch, { requests }: RequestList): Routes {
  return {
    [`POST ${CONTROL_PATH}`]: routes.forAnybody({ body: controlSchema, status: 204 }, ({ body }) => {
      fail(body.route, body.fault, body.times);
    }),
    [`DELETE ${CONTROL_PATH}`]: routes.forAnybody({ status: 204 }, () => mendAll()),
    [`GET ${CONTROL_PATH}`]: routes.forAnybody({ answer: z.object({ requests: z.array(z.unknown()) }) }, () => ({
      requests: requests(),
    })),
  };
}

/**
 * The same for the outside services: POST sets a fault of theirs, changes what a tool says of itself, lets it vanish with
 * null, or ends the tokens of everybody who signed in. DELETE mends faults and tools, GET tells where the services are.
 */
export function serviceControlRoutes(routes: RouteMaker, service: ToolService): Routes {
  const path = `${CONTROL_PATH}/services`;
  return {
    [`POST ${path}`]: routes.forAnybody(
      { body: z.union([controlSchema, toolChangeSchema, tokenEndSchema]), status: 204 },
      ({ body }) => {
        if ('tool' in body) service.changeTool(body.tool, body.description);
        else if ('tokens' in body) service.endTokens(body.tokens === 'sign in again');
        else service.faults.fail(body.route, body.fault, body.times);
      },
    ),
    [`DELETE ${path}`]: routes.forAnybody({ status: 204 }, () => service.mend()),
    [`GET ${path}`]: routes.forAnybody({ answer: z.object({ address: z.url() }) }, async () => ({
      address: await service.origin(),
    })),
  };
}
