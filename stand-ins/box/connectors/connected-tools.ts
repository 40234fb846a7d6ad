import type { Entry } from '../access/catalogue.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { connectionOf } from './connections.ts';
import { type ConnectorDetails, connectorsOf } from './connector-catalogue.ts';
import { workingTools } from './connector-tools.ts';

/** A shared connector serves everybody; any other whoever has connected it. */
export const isConnected = (database: BoxDatabase, { id, details }: Entry<ConnectorDetails>, personId: string) =>
  details.authMode === 'shared' || connectionOf(database, id, personId)?.status === 'active';

/** Every tool that the person's assistant can call. */
export const connectedTools = (database: BoxDatabase, personId: string) =>
  connectorsOf(database, personId)
    .filter((connector) => isConnected(database, connector, personId))
    .flatMap((connector) => workingTools(database, connector.id).map((tool) => ({ connector, tool })));
