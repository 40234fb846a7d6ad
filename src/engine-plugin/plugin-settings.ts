/** What the main process writes into the plugin's text; the plugin learns it from nowhere else. */
export interface PluginSettings {
  /** The header in which every request carries the secret. */
  readonly secretHeader: string;
  readonly secret: string;
  readonly browserUrl: string;
  readonly artifactUrl: string;
  /** Without an address, its tools aren't offered. */
  readonly libraryUrl: string | null;
  readonly kernelUrl: string | null;
  readonly tasksUrl: string | null;
  readonly contextUrl: string | null;
  readonly skillsUrl: string | null;
  /** Whether the tools that act on pages are offered. */
  readonly actions: boolean;
  readonly contract: ContractValues;
  readonly tasks: { readonly maxActive: number; readonly lifetimeDays: number };
}

/** Written in as well, since the contract's modules would bring all their schemas into the engine. */
interface ContractValues {
  readonly signalTool: string;
  readonly signalKinds: readonly string[];
  readonly readOnlyArgument: string;
  readonly cellTitleMaxChars: number;
  readonly cellMaxSeconds: number;
}
