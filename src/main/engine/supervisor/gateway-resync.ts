import { GATEWAY_SERVER_ID } from '../../../contract/tool-names.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import type { EngineClient } from '../connection/engine-client.ts';
import { ENGINE_MCP_PATH } from '../connection/engine-paths.ts';

/**
 * Makes the engine look whether the connectors can be reached. By itself it goes on offering them while the server is gone,
 * and the model spends its steps on what can't work. Gives the answer's status, or null without one.
 */
export async function resyncGateway(client: EngineClient, logger: Logger): Promise<number | null> {
  try {
    const { status } = await client.request({
      method: 'POST',
      path: `${ENGINE_MCP_PATH}/${GATEWAY_SERVER_ID}/connect`,
    });
    logger.info('engine was asked to resync the connector gateway', { status });
    return status;
  } catch (error) {
    logger.warn('engine did not accept the gateway resync', { error: messageOf(error) });
    return null;
  }
}
