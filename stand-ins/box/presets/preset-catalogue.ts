/*
 * Stores presets as catalogue entries and lists them by their position.
 */
import type { PresetDocument } from '../../../src/contract/presets.ts';
import { type Entry, openCatalogue } from '../access/catalogue.ts';
import type { BoxDatabase } from '../storage/box-database.ts';

export interface PresetDetails {
  readonly document: PresetDocument;
  /** The order of the buttons in the sidebar. */
  readonly position: number;
}

export const openPresets = (database: BoxDatabase) => openCatalogue<PresetDetails>(database, 'presets');

/**
 * Sorts a copy, as sort would otherwise reorder the very array that all() returned.
 */
export const presetsInOrder = (database: BoxDatabase): readonly Entry<PresetDetails>[] =>
  [...openPresets(database).all()].sort((a, b) => a.details.position - b.details.position);
