/*
 * Refuses with the HTTP status listed for the code, and names the code.
 */
import { THREAD_MUTATION_REFUSAL_STATUS, type ThreadMutationRefusalCode } from '../../../src/contract/threads.ts';
import { refuse } from '../checked-routes.ts';

export const refuseThread = (code: ThreadMutationRefusalCode) => refuse(THREAD_MUTATION_REFUSAL_STATUS[code], code);
