/*
 * Serves presets to people and lets administrators add, order, change and remove them. Two checks
 * surround a save: refusalOf runs before it and stops a document whose listed skills or connectors
 * wouldn't be available where the preset is going, while saved runs after it and only adds
 * warnings about skills called in messages. Both read the skill catalogue afresh, so their result
 * holds for that moment. Sidebar order lives in each entry's position, which the order route
 * rewrites.
 */
import { z } from 'zod';
import {
  type PresetDocument,
  presetCreateBodySchema,
  presetDocumentSchema,
  presetOrderBodySchema,
  presetSkillMentions,
  presetUpdateBodySchema,
} from '../../../src/contract/presets.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import { accessOf } from '../access/access-of.ts';
import { type Entry, openCatalogue, type RecordScope, recordScopeSchema, scopeKey } from '../access/catalogue.ts';
import { sharedPlaceFor } from '../access/managing.ts';
import type { BoxParts } from '../box-parts.ts';
import { ReadyReply, refuse } from '../checked-routes.ts';
import { openConnectors } from '../connectors/connector-catalogue.ts';
import { openSkills } from '../skills/skill-catalogue.ts';
import type { BoxDatabase } from '../storage/box-database.ts';

const PATH = `/${WIRE_VERSION}/admin/presets`;

const listedPresetSchema = z.object({ id: z.string(), document: presetDocumentSchema, updatedAt: z.string() });
const presetRecordSchema = listedPresetSchema.extend({ enabled: z.boolean(), scope: recordScopeSchema });
const savedPresetSchema = presetRecordSchema.extend({
  warnings: z.array(z.object({ group: z.int(), prompt: z.int(), skill: z.string() })),
});
const recordsSchema = z.object({ presets: z.array(presetRecordSchema) });

export function presetRoutes({ database, routes }: BoxParts): Routes {
  const presets = openPresets(database);

  const refusalOf = (document: PresetDocument, scope: RecordScope): ReadyReply | null => {
    /** Whether everybody who sees the preset sees the entry, too. */
    const isSeen = (entry: Entry) =>
      entry.enabled && (entry.scope.kind === 'box' || scopeKey(entry.scope) === scopeKey(scope));
    // Only names visible from the preset's scope count. A preset for the whole box can't use a
    // skill that belongs to a group, while a preset of that same group can.
    const skills = new Set(
      openSkills(database)
        .all()
        .filter(isSeen)
        .map(({ name }) => name),
    );
    const connectors = new Set(
      openConnectors(database)
        .all()
        .filter(isSeen)
        .map(({ details }) => details.slug),
    );
    // Gathers everything that is unavailable, skills first, so that one answer names it all.
    const references = [
      ...document.skills.filter((name) => !skills.has(name)).map((name) => ({ kind: 'skill', name })),
      ...document.connectors.filter((slug) => !connectors.has(slug)).map((slug) => ({ kind: 'connector', slug })),
    ];
    if (references.length > 0) return refuse(400, 'preset_references_unavailable', { references });
    // The box keeps no pictures for groups yet.
    return document.groups.some(({ previewAssetId }) => previewAssetId) ? refuse(400, 'preset_asset_unknown') : null;
  };

  const saved = (preset: Entry<PresetDetails>) => {
    // Unlike refusalOf, this takes skills of every scope, whether enabled or not. A warning
    // therefore means that no skill in the catalogue has that name.
    const known = new Set(
      openSkills(database)
        .all()
        .map(({ name }) => name),
    );
    const warnings = presetSkillMentions(preset.details.document).filter(({ skill }) => !known.has(skill));
    return { ...recordOf(preset), warnings };
  };

  return {
    [`GET /${WIRE_VERSION}/presets`]: routes.forPeople(
      { answer: z.object({ presets: z.array(listedPresetSchema) }) },
      ({ person }) => {
        const sourcesOf = accessOf(database, person.id);
        // Nothing here looks at enabled. A preset that is switched off has to come out of
        // sourcesOf without a source, or it would be listed.
        const seen = presetsInOrder(database).filter((preset) => sourcesOf(preset).length > 0);
        return { presets: seen.map(({ id, updatedAt, details: { document } }) => ({ id, document, updatedAt })) };
      },
    ),

    [`GET ${PATH}`]: routes.forAdministrators({ answer: recordsSchema }, () => ({
      presets: presetsInOrder(database).map(recordOf),
    })),

    [`POST ${PATH}`]: routes.forAdministrators(
      { body: presetCreateBodySchema, answer: savedPresetSchema, status: 201 },
      ({ person, body: { document, scope: named } }) => {
        const scope = sharedPlaceFor(database, person, named);
        if (scope instanceof ReadyReply) return scope;
        const refusal = refusalOf(document, scope);
        if (refusal) return refusal;
        // One past the highest position, not the number of presets: with 0 and 2 left after a
        // removal the new one gets 3, where a count would give 2 again. In an empty catalogue it
        // is 0.
        const position = Math.max(0, ...presets.all().map(({ details }) => details.position + 1));
        // Nobody sees a new one until it is switched on.
        const entry = { name: document.title, enabled: false, scope, details: { document, position } };
        return saved(presets.add(entry, person.id));
      },
    ),

    [`PUT ${PATH}/order`]: routes.forAdministrators(
      { body: presetOrderBodySchema, answer: recordsSchema },
      ({ body: { ids } }) => {
        const known = new Set(presets.all().map(({ id }) => id));
        // Checked before the first write, so a list of another length or with an unknown id
        // changes nothing.
        if (ids.length !== known.size || !ids.every((id) => known.has(id))) return refuse(409, 'preset_order_mismatch');
        return database.atomically(() => {
          for (const [position, id] of ids.entries()) {
            // The details are handed over whole, so the stored document is spread in beside the
            // new position.
            presets.change(id, { details: { ...presets.find(id)!.details, position } });
          }
          return { presets: presetsInOrder(database).map(recordOf) };
        });
      },
    ),

    [`PATCH ${PATH}/{id}`]: routes.forAdministrators(
      { body: presetUpdateBodySchema, answer: savedPresetSchema },
      ({ person, params, body }) => {
        const preset = presets.find(params.id);
        if (!preset) return refuse(404, 'not_found');
        const { enabled = preset.enabled, document = preset.details.document } = body;
        // Without a scope in the body the preset stays where it is, and no right to a new place is
        // looked up.
        const scope = body.scope ? sharedPlaceFor(database, person, body.scope) : preset.scope;
        if (scope instanceof ReadyReply) return scope;
        // A patch that only switches the preset on or off skips the check, so a preset can still
        // be switched off after one of its skills has gone.
        const refusal = body.document || body.scope ? refusalOf(document, scope) : null;
        if (refusal) return refusal;
        // Moving and changing are two writes, handed over as one unit so that a preset doesn't end
        // up in its new place with its old document.
        return database.atomically(() => {
          presets.move(preset.id, scope);
          // Keeps the position, which a patch of the document must not lose.
          const details = { ...preset.details, document };
          return saved(presets.change(preset.id, { name: document.title, enabled, details }));
        });
      },
    ),

    [`DELETE ${PATH}/{id}`]: routes.forAdministrators({ status: 204 }, ({ params }) => {
      const preset = presets.find(params.id);
      if (!preset) return refuse(404, 'not_found');
      presets.remove(preset.id);
      return undefined;
    }),
  };
}

/**
 * The position isn't sent; clients get it as the order of the list.
 */
function recordOf({ id, enabled, scope, updatedAt, details }: Entry<PresetDetails>) {
  return { id, document: details.document, enabled, scope, updatedAt };
}

interface PresetDetails {
  readonly document: PresetDocument;
  /** The order of the buttons in the sidebar. */
  readonly position: number;
}

export const openPresets = (database: BoxDatabase) => openCatalogue<PresetDetails>(database, 'presets');

/**
 * The array is copied first because sort works in place.
 */
const presetsInOrder = (database: BoxDatabase): readonly Entry<PresetDetails>[] =>
  [...openPresets(database).all()].sort((a, b) => a.details.position - b.details.position);
