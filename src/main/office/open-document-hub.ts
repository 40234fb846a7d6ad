import { randomInt } from 'node:crypto';
import { join } from 'node:path';
import { HUB_FOLDER_NAME, HUB_POLICY } from '../../contract/document-driver.ts';
import type { CellLink } from '../../shared/local-applications.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { Result } from '../../shared/result.ts';
import { createLogger } from '../log/create-logger.ts';
import { createDocumentHub, type DocumentHub } from './document-hub.ts';
import { goToCell } from './excel/go-to-cell.ts';
import { createDocumentRegistry } from './hub/document-registry.ts';
import { startDriverListener } from './hub/driver-listener.ts';
import type { Toolset } from './hub/toolset.ts';

/** So many that two runs hardly ever meet. */
const DOCUMENT_IDS = 1_000_000;

/** Documents that are open in the person's own programs. */
export interface OpenDocuments {
  goToCell(link: CellLink): Promise<Result<null>>;
}

interface DeviceDocuments extends OpenDocuments {
  readonly hub: DocumentHub;
  stopListening(): Promise<void>;
}

interface OpenDocumentHubDeps {
  readonly dataFolder: string;
  /** The program's own: drivers must be of the same. */
  readonly version: string;
  documentsOn(): Promise<boolean>;
  /** For programs that are reached otherwise than by a driver. */
  readonly toolsets?: readonly Toolset[];
}

/** What is open in the person's Office programs, for every account on this device. */
export function openDocumentHub({ dataFolder, version, ...offered }: OpenDocumentHubDeps): DeviceDocuments {
  const logger = createLogger('hub');
  const registry = createDocumentRegistry(HUB_POLICY, randomInt(DOCUMENT_IDS));
  const folder = join(dataFolder, HUB_FOLDER_NAME);
  let trouble = '';
  const listen = () =>
    startDriverListener({ registry, folder, hubVersion: version, logger }).catch((error: unknown) => {
      trouble = messageOf(error);
      logger.error(`Document hub failed to listen for drivers: ${trouble}`);
      return null;
    });
  let listening = listen();

  /** Tries again after a failure: a full disk may have room by now. */
  async function whyUnreachable(): Promise<string | null> {
    listening = listening.then((listener) => listener ?? listen());
    return (await listening) ? null : trouble;
  }

  return {
    hub: createDocumentHub({ registry, ...offered, whyUnreachable, logger }),
    goToCell: (link) => goToCell(registry, link),
    stopListening: async () => (await listening)?.close(),
  };
}
