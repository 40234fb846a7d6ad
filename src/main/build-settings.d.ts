interface ImportMetaEnv {
  /** A build for people, not for development. */
  readonly ORVANTA_PACKAGED: boolean;
  readonly ORVANTA_VERSION: string;
}

interface ImportMeta {
  readonly env: ImportMetaEnv;
}
