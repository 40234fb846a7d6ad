/** A model that the organisation's server offers, as the chat shows it. */
export interface CatalogModel {
  readonly id: string;
  readonly name: string;
  readonly description: string | null;
  readonly acceptsImage: boolean;
  readonly acceptsPdf: boolean;
  readonly capabilitiesVerifiedAt: string | null;
  readonly reasoning?: true;
  readonly contextWindow?: number;
  readonly maxOutputTokens?: number;
}
