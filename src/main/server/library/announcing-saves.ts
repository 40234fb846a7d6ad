/*
 * Wraps a dashboard server so that a listener runs after a write whose answer is `saved`. The
 * answer is passed on unchanged, and the server's other properties are copied as they are.
 */
import type { BoxArtifacts, DashboardWrite } from './box-artifacts.ts';

/** The same dashboards; `onSaved` hears of every version that they take. */
export function announcingSaves<Server extends Pick<BoxArtifacts, 'create' | 'addVersion'>>(
  server: Server,
  onSaved: () => void,
): Server {
  const announced = async (writing: Promise<DashboardWrite>) => {
    const written = await writing;
    if (written.kind === 'saved') onSaved();
    return written;
  };
  return {
    ...server,
    create: (draft) => announced(server.create(draft)),
    addVersion: (artifactId, draft) => announced(server.addVersion(artifactId, draft)),
  };
}
