import { z } from 'zod';
import type { Routes } from '../local-server.ts';
import type { RouteMaker } from './checked-routes.ts';
import { type FaultSwitch, faultSchema } from './fault-switch.ts';
import type { RequestList } from './request-list.ts';

export const CONTROL_PATH = '/control';

const controlSchema = z.strictObject({
  route: z.string().regex(/^(\*|[A-Z]+) \/[\w./{}*-]*(#[\w/]+)?$/),
  fault: faultSchema,
  times: z.int().min(1).exactOptional(),
});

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
