/*
 * Turns each posted report into one call on the store. The body is read under a size limit and
 * checked against a union keyed by `kind`, which then picks the store's method.
 */
import { z } from 'zod';
import { answerJson, type Route } from '../../loopback/loopback-endpoint.ts';
import { chatSessionIdSchema, readPluginCall } from '../endpoint/read-plugin-call.ts';
import { contextSnapshotSchema, countSchema } from './context-breakdown-file.ts';
import type { ContextBreakdownStore } from './context-breakdown-store.ts';

const MAX_BODY_BYTES = 262_144;

const sizeReport = { sessionID: chatSessionIdSchema, tokens: countSchema };
const reportSchema = z.discriminatedUnion('kind', [
  contextSnapshotSchema.extend({ kind: z.literal('snapshot'), sessionID: chatSessionIdSchema }),
  z.object({ kind: z.literal('answer'), ...sizeReport }),
  z.object({ kind: z.literal('summary'), ...sizeReport }),
]);

/** Takes what the engine's plugin has measured. */
export function createContextRoute(store: ContextBreakdownStore): Route {
  return {
    async handle(request, response) {
      const report = await readPluginCall(request, response, { schema: reportSchema, limitBytes: MAX_BODY_BYTES });
      // The reader has already answered a call that it refuses, so a second answer here would come
      // too late.
      if (!report) return;
      const { sessionID } = report;
      if (report.kind === 'snapshot') {
        // The chat's id is the store's key and `kind` only chose the method, so neither goes into
        // the snapshot.
        const { kind: _, sessionID: __, ...snapshot } = report;
        store.recordSnapshot(sessionID, snapshot);
      } else if (report.kind === 'answer') store.recordAnswer(sessionID, report.tokens);
      else store.recordSummary(sessionID, report.tokens);
      answerJson(response, 200);
    },
  };
}
