/*
 * Answers chat completions for a signed-in person, either through the outside model from the
 * settings or through the built-in practice model. The request is noted first, then the person's
 * access to the model is checked. Only on the practice path are the prompt's tokens counted, its
 * size and kinds of parts checked against the model, and the answer streamed from here.
 */
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import { accessOf } from '../access/access-of.ts';
import type { BoxParts } from '../box-parts.ts';
import { ReadyReply, refuse } from '../checked-routes.ts';
import type { RecordTroubles } from '../dashboards/record-troubles.ts';
import { newestSales } from '../dashboards/stored-datasets.ts';
import { type ModelDetails, openModels } from '../models/model-catalogue.ts';
import { type ChatRequest, chatRequestSchema, partsOf } from './chat-request.ts';
import { countPrompt } from './count-tokens.ts';
import type { ModelRequests } from './model-requests.ts';
import { askOutsideModel } from './outside-model.ts';
import { practiceModel } from './practice-model.ts';
import { streamAnswer } from './stream-answer.ts';

/** Where the engines of signed-in people ask a model. */
export function completionRoutes(
  { database, routes, settings }: BoxParts,
  requests: ModelRequests,
  recordTroubles: RecordTroubles,
): Routes {
  return {
    [`POST /${WIRE_VERSION}/inference/chat/completions`]: routes.forPeople(
      { body: chatRequestSchema },
      ({ person, body, request }) => {
        // Comes before the checks, so refused requests are noted too.
        requests.note(request.headers, body);
        const model = openModels(database).find(body.model);
        // An unknown model, one that isn't for chat and one the person may not use all get the
        // same 403, so the reply doesn't tell which it was.
        if (model?.details.kind !== 'chat' || accessOf(database, person.id)(model).length === 0) {
          return refuse(403, 'forbidden');
        }
        if (settings.outsideModel) return new ReadyReply(askOutsideModel(body, settings.outsideModel));
        const promptTokens = countPrompt(body);
        const refusal = tooMuch(body, model.details, promptTokens);
        if (refusal) return new ReadyReply({ status: 400, body: { error: refusal } });
        const answer = practiceModel(body, { dataset: newestSales(database, person.id), recordTroubles });
        // The practice model may return a finished reply of its own, which goes out without
        // streaming.
        if (answer instanceof ReadyReply) return answer;
        // The smaller limit wins, and a missing one counts as endless: 500 asked of a model that
        // allows 4096 gives 500.
        const mostTokens = Math.min(body.max_tokens ?? Infinity, model.details.maxOutputTokens ?? Infinity);
        return new ReadyReply(
          streamAnswer(answer, { model: body.model, promptTokens, mostTokens, wordMs: settings.wordMs }),
        );
      },
    ),
  };
}

/** What the model can't take of a request. */
function tooMuch({ messages }: ChatRequest, details: ModelDetails, promptTokens: number) {
  const { contextWindow, acceptsImage, acceptsPdf } = details;
  // Looks through all messages, so a picture from an earlier turn is refused as well.
  const types = new Set(messages.flatMap(partsOf).map(({ type }) => type));
  if (types.has('image_url') && !acceptsImage) return { message: 'This model takes no pictures' };
  if (types.has('file') && !acceptsPdf) return { message: 'This model takes no files' };
  // A null window means no limit. A prompt that fills the window exactly still passes: 8000 of
  // 8000 is fine, 8001 is not.
  if (contextWindow === null || promptTokens <= contextWindow) return null;
  const message = `This model's maximum context length is ${contextWindow} tokens, but the request has ${promptTokens}`;
  return { code: 'context_length_exceeded', message };
}
