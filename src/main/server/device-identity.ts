import { randomUUID } from 'node:crypto';
import { type CheckpointDevice, devicePlatforms } from '../../contract/checkpoint.ts';
import { opencodeIdSchema } from '../../contract/fields.ts';
import { writeFileAtomic } from '../data-folder/private-files.ts';
import { readIfPresent } from '../data-folder/read-if-present.ts';

const MAX_NAME_LENGTH = 256;

/** What tells this installation's chats from those of the person's other devices. */
export function loadDeviceIdentity(file: string, platform: string, hostName: string): CheckpointDevice {
  const name = hostName.trim().slice(0, MAX_NAME_LENGTH);
  // A power cut can leave a file of NULs, and the server takes no chat under such an id.
  const kept = opencodeIdSchema.safeParse(readIfPresent(file)?.trim()).data;
  return {
    id: kept ?? createIdentifier(file),
    platform: devicePlatforms.find((known) => known === platform) ?? 'linux',
    ...(name && { name }),
  };
}

function createIdentifier(file: string): string {
  const id = randomUUID();
  writeFileAtomic(file, id);
  return id;
}
