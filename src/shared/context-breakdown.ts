export interface NamedTokens {
  readonly name: string;
  readonly tokens: number;
}

/** What fills the model's context window in one chat, in estimated tokens. */
export interface ContextBreakdown {
  readonly estimate: {
    readonly systemTools: number;
    readonly rules: number;
    readonly connectorInstructions: number;
    readonly messages: number;
    readonly skills: readonly NamedTokens[];
    readonly files: readonly NamedTokens[];
    readonly foundBySearch: number;
    readonly connectorTools: readonly NamedTokens[];
  } | null;
  readonly compaction: { readonly summaryTokens: number } | null;
}
