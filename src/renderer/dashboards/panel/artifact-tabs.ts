/** Dashboards that are open beside a chat, by their ids. */
export interface ArtifactTabs {
  readonly open: readonly string[];
  readonly active: string | null;
}

export const NO_ARTIFACT_TABS: ArtifactTabs = { open: [], active: null };

export function openArtifactTab({ open }: ArtifactTabs, id: string): ArtifactTabs {
  return { open: open.includes(id) ? open : [...open, id], active: id };
}

/** In the place of an active one comes the next, or else the last. */
export function closeArtifactTab(tabs: ArtifactTabs, id: string): ArtifactTabs {
  const place = tabs.open.indexOf(id);
  if (place === -1) return tabs;
  const open = tabs.open.toSpliced(place, 1);
  return { open, active: tabs.active === id ? (open[place] ?? open.at(-1) ?? null) : tabs.active };
}

export function keepKnownTabs(tabs: ArtifactTabs, known: ReadonlySet<string>): ArtifactTabs {
  if (tabs.open.every((id) => known.has(id))) return tabs;
  const isKnown = tabs.active !== null && known.has(tabs.active);
  return { open: tabs.open.filter((id) => known.has(id)), active: isKnown ? tabs.active : null };
}
