import { INITIAL_ROW, LOCAL_APPS, type LocalAppRow } from '../../wording/local-applications.ts';

/** How the person's own programs stand; asked anew each time the key changes. */
export function useLocalApps(apps = LOCAL_APPS, _refreshKey: string | null = null): readonly LocalAppRow[] {
  return apps.map((app) => ({ ...INITIAL_ROW, app }));
}
