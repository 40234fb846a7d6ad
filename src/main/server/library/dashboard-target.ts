import { artifactIdSchema, artifactVersionNumber } from '../../../contract/artifacts.ts';
import type { DashboardTarget } from '../../../shared/dashboard-requests.ts';

/** Whether the server could have given a dashboard this id. Paths are built from no other. */
export function isDashboardId(artifactId: string): boolean {
  return artifactIdSchema.safeParse(artifactId).success;
}

export function isDashboardTarget({ artifactId, version }: DashboardTarget): boolean {
  return isDashboardId(artifactId) && artifactVersionNumber.safeParse(version).success;
}
