/*
 * Fetches the client configuration and hands on its list of accepted document types. Each call
 * asks the server again and nothing is kept here, so holding on to the last known list is up to
 * the caller.
 */
import { clientConfigSchema } from '../../../contract/client-config.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { Logger } from '../../log/logger.ts';
import type { ServerSession } from '../../server/connection/server-session.ts';

interface ConvertibleDocumentsDeps extends Pick<ServerSession, 'request'> {
  readonly logger: Pick<Logger, 'warn'>;
}

/** Asks for the media types that the server makes text of. A refusal says nothing: the last known ones still hold. */
export function createConvertibleDocuments({ request, logger }: ConvertibleDocumentsDeps) {
  return async (): Promise<Result<readonly string[]>> => {
    try {
      const reply = await request('clientConfig');
      // Any status from 200 to 299 is accepted; the schema then decides whether the body is
      // usable.
      if (reply.outcome !== 'response' || reply.status < 200 || reply.status > 299) {
        return refusal('The box did not answer with its document formats');
      }
      const config = clientConfigSchema.safeParse(reply.body);
      return config.success
        ? success(config.data.acceptedDocumentMimes)
        : refusal('The box answered with document formats the contract does not read');
    } catch (error) {
      // Only a thrown error is logged. The two refusals above are returned without a log line.
      logger.warn("chat: could not read the box's document formats", { error });
      return refusal("The box's document formats could not be read");
    }
  };
}
