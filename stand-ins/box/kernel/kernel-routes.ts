/*
 * Puts the Python cells of chats behind two routes: one starts a cell and answers at once, the
 * other is asked for its result. createKernelService joins the journal, the organisation's limits
 * and the answers about files into the kernels, and turns their refusals into HTTP statuses. Both
 * routes name the owner by the signed-in person and the thread in the path.
 */
import { cellResultSchema, cellRunRequestSchema, type KernelRefusal } from '../../../src/contract/kernel.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import { readDataPolicy } from '../application/data-policy-routes.ts';
import type { BoxParts } from '../box-parts.ts';
import { refuse } from '../checked-routes.ts';
import type { DocumentImages } from '../document-map/document-images.ts';
import { findThread } from '../threads/thread-view.ts';
import { createCellJournal } from './cell-journal.ts';
import { answerCells } from './chat-files.ts';
import { createKernels, type Kernels } from './kernels.ts';

/**
 * Fifteen minutes, unless the settings name another time.
 */
const IDLE_MS = 15 * 60 * 1000;

const CELLS = `/${WIRE_VERSION}/threads/{threadId}/kernel/cells`;

/**
 * The Record type demands a status for each refusal, so a new one in the contract fails to compile
 * until it has its line here.
 */
const REFUSAL_STATUS: Readonly<Record<KernelRefusal, number>> = {
  invalid_request: 400,
  kernel_not_allowed: 403,
  not_found: 404,
  kernel_busy: 409,
  kernel_quota: 429,
  cpu_quota: 429,
  kernel_unavailable: 503,
};
const refused = (refusal: KernelRefusal) => refuse(REFUSAL_STATUS[refusal], refusal);

/** Where the chats' Python cells run. */
export function createKernelService(
  parts: BoxParts,
  images: DocumentImages,
): Pick<Kernels, 'endThoseOfDeletedChats' | 'dispose'> & {
  readonly routes: Routes;
} {
  const { database, routes, settings } = parts;
  const kernels = createKernels({
    journal: createCellJournal(database),
    limits() {
      const { maxLiveKernels, cpuSecondsPerDay, defaults } = readDataPolicy(database);
      // Only a missing value falls back to the default: 0 seconds stays 0 and allows no computing,
      // while 60 becomes 60,000 ms.
      return {
        liveKernels: maxLiveKernels ?? defaults.maxLiveKernels,
        cpuMsPerDay: (cpuSecondsPerDay ?? defaults.cpuSecondsPerDay) * 1000,
      };
    },
    // A chat that the box doesn't know yet has no thread and counts as not deleted, as its first
    // cells may run before it is stored.
    isDeleted: ({ personId, threadId }) => (findThread(database, personId, threadId)?.deleted_at ?? null) !== null,
    idleMs: () => settings.kernelIdleMs ?? IDLE_MS,
    answering: (owner) => answerCells(parts, images, owner),
  });
  // The person comes from the session and never from the path, so a foreign chat's id leads to the
  // asker's own, separate cells.
  const ownerOf = (person: { readonly id: string }, { threadId = '' }: Readonly<Record<string, string>>) => ({
    personId: person.id,
    threadId,
  });
  return {
    ...kernels,
    routes: {
      [`POST ${CELLS}`]: routes.forPeople(
        { body: cellRunRequestSchema, answer: cellResultSchema, status: 202 },
        async ({ person, params, body }) => {
          const started = await kernels.start(ownerOf(person, params), body);
          // A string is a refusal; an object is the cell that has begun, which goes out with 202
          // because it may still be running.
          return typeof started === 'string' ? refused(started) : started;
        },
      ),
      [`GET ${CELLS}/{cellId}`]: routes.forPeople(
        { answer: cellResultSchema },
        ({ person, params }) => kernels.find(ownerOf(person, params), params.cellId ?? '') ?? refused('not_found'),
      ),
    },
  };
}
