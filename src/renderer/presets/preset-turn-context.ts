/*
 * Reduces a preset and the person's connector views to a title, sites and two lists of connector
 * names, split by whether the model can use them.
 */
import type { PresetDocument } from '../../contract/presets.ts';
import type { TurnPreset } from '../../shared/prompt-request.ts';
import { type ConnectorView, workingForModel } from '../connectors/connector-list.ts';

/** What the model learns of the preset that a chat was started from. */
export function presetTurnContext(
  preset: PresetDocument | null,
  connectors: readonly ConnectorView[],
): TurnPreset | null {
  if (preset === null) return null;
  // Walking the preset's slugs keeps its order; a slug without a view adds nothing and lands in
  // neither list.
  const needed = preset.connectors.flatMap((slug) => connectors.filter((view) => view.slug === slug));
  const names = (working: boolean) =>
    needed.filter((view) => workingForModel(view) === working).map(({ name }) => name);
  return { title: preset.title, sites: [...preset.sites], connected: names(true), notConnected: names(false) };
}
