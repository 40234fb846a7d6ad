import type { PresetDocument } from '../../contract/presets.ts';
import type { PresetConnection } from '../connectors/connector-help.ts';
import {
  type ConnectedState,
  type ConnectorView,
  connectedState,
  workingForModel,
} from '../connectors/connector-list.ts';
import type { ConnectorRefusal } from '../connectors/connector-refusal.ts';
import { CONNECT_LABELS, stateBadge } from '../connectors/rows/connector-rows.ts';

/** How one of the connectors stands that a preset needs. */
export interface PresetConnectionRow extends PresetConnection {
  readonly slug: string;
  readonly state: ConnectedState;
}

export interface PresetConnectionsState {
  /** Of the preset. */
  readonly title: string;
  readonly rows: readonly PresetConnectionRow[];
}

/** Null for a chat that needs none. */
export function presetConnections(
  preset: PresetDocument | null,
  views: readonly ConnectorView[],
): PresetConnectionsState | null {
  const rows = (preset?.connectors ?? []).flatMap((slug): readonly PresetConnectionRow[] => {
    const view = views.find((known) => known.slug === slug);
    if (!view) return [];
    const state = connectedState(view);
    // To a preset it is all the same whose access works.
    const { label } = stateBadge(state === 'shared' ? 'active' : state);
    return [{ id: view.id, slug, name: view.name, state, label, action: CONNECT_LABELS[state] ?? null }];
  });
  return preset === null || rows.length === 0 ? null : { title: preset.title, rows };
}

/** The list as it must be after a connector has refused the agent; null when that tells nothing new. */
export function refusedViews(
  views: readonly ConnectorView[],
  { kind, slug }: Pick<ConnectorRefusal, 'kind' | 'slug'>,
  slugs: readonly string[],
): readonly ConnectorView[] | null {
  const refused = slugs.includes(slug) ? views.find((view) => view.slug === slug) : undefined;
  if (refused?.authMode !== 'per_user' || !workingForModel(refused)) return null;
  const status = statusAfter(kind, refused.personalAccess !== undefined);
  if (status === null) return null;
  return views.map((view) => (view === refused ? { ...view, connection: { ...view.connection, status } } : view));
}

function statusAfter(kind: ConnectorRefusal['kind'], hasKey: boolean): ConnectorView['connection']['status'] | null {
  switch (kind) {
    case 'not_connected':
      return 'not_connected';
    case 'refresh_failed':
      return 'expired';
    case 'access_refused':
      return hasKey ? 'key_rejected' : 'expired';
    case 'not_approved':
      return null;
  }
}
