import { readConnectorRecords } from '../../connectors/connector-records.ts';
import { readCatalog } from '../../organisation/catalogue-records.ts';

/** A skill or a connector that a preset can name. */
export interface CatalogOption {
  /** As documents hold it. */
  readonly value: string;
  readonly label: string;
}

/** The same name may stand on the shelves of several departments. */
const distinct = (options: readonly CatalogOption[]) =>
  [...new Map(options.toReversed().map((option) => [option.value, option])).values()].toReversed();

export const readSkillOptions = (body: unknown): readonly CatalogOption[] =>
  distinct(
    readCatalog(body, 'skills')
      .filter(({ enabled }) => enabled)
      .map(({ name }) => ({ value: name, label: name })),
  );

export const readConnectorOptions = (body: unknown): readonly CatalogOption[] =>
  distinct(
    readConnectorRecords(body)
      .filter(({ enabled, slug }) => enabled && slug !== '')
      .map(({ slug, name }) => ({ value: slug, label: name })),
  );
