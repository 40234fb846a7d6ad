import type { LocalAppRow } from '../../wording/local-applications.ts';

interface AppsTabProps {
  readonly rows: readonly LocalAppRow[];
}

export function AppsTab(_props: AppsTabProps) {
  return null;
}
