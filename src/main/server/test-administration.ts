import type { AdminRequest } from '../../shared/server-requests.ts';
import { type BoxAccess, boxFetch, readJson } from './box-fetch.ts';
import { adminRequest } from './connection/admin-operations.ts';

/** Does what an administrator does in the application's screens; gives the answer's body. */
export async function administer(admin: BoxAccess, request: AdminRequest): Promise<unknown> {
  const answer = await boxFetch(admin, adminRequest(request), readJson);
  if (answer.outcome === 'response' && answer.ok) return answer.body;
  throw new Error(`${request.operation}: ${JSON.stringify(answer)}`);
}

/** The id of the skill that an administrator adds for everybody. */
export async function addSkill(admin: BoxAccess, name: string, body: object = {}): Promise<string> {
  const skillMd = `---\nname: ${name}\ndescription: Пишет предложения\n---\nПиши коротко.\n`;
  const answer = await administer(admin, {
    operation: 'skillUpload',
    body: { skillMd, references: [], scope: { kind: 'box' }, replace: false, ...body },
  });
  return (answer as { id: string }).id;
}
