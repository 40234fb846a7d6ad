/*
 * Lists a chat's dashboards in a folding card, one button per row with title and version, or a
 * line of text when there are none. It holds no state: rows follow the order of the array passed
 * in, and a click hands the whole dashboard object back through `onOpen`, so the caller decides
 * what opening means.
 */
import ChartColumn from 'lucide-react/icons/chart-column';
import { versionLabel } from '../../dashboards/panel/shelf.ts';
import { Card } from '../../kit/folding-card.tsx';

/** A dashboard that the chat has made. */
interface ShelvedDashboard {
  /**
   * Is the React key of its row, so it must be unique in the list: two versions of one artifact
   * given as two entries would clash.
   */
  readonly artifactId: string;
  readonly title: string;
  readonly version: number;
}

interface DashboardsCardProps {
  readonly dashboards: readonly ShelvedDashboard[];
  readonly onOpen: (dashboard: ShelvedDashboard) => void;
}

export function DashboardsCard({ dashboards, onOpen }: DashboardsCardProps) {
  return (
    <Card title="Дашборды" count={dashboards.length}>
      {dashboards.length === 0 ? (
        <p className="text-muted-foreground">Дашбордов в этом чате пока нет.</p>
      ) : (
        <ul aria-label="Дашборды" className="-mx-1.5">
          {dashboards.map((dashboard) => (
            <li key={dashboard.artifactId}>
              <button
                type="button"
                onClick={() => onOpen(dashboard)}
                className="flex min-h-8 w-full items-center gap-2 rounded-control px-1.5 text-left transition-colors hover:bg-muted"
              >
                <ChartColumn aria-hidden="true" size={16} className="shrink-0 text-muted-foreground" />
                <span title={dashboard.title} className="min-w-0 flex-1 truncate">
                  {dashboard.title}
                </span>
                <span className="shrink-0 text-muted-foreground">{versionLabel(dashboard.version)}</span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </Card>
  );
}
