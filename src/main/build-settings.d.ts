interface ImportMetaEnv {
  /** A build for people, not for development. */
  readonly ORVANTA_PACKAGED: boolean;
  readonly ORVANTA_VERSION: string;
  /** The organisation's own server; empty where the build names none. */
  readonly ORVANTA_DEFAULT_SERVER_URL: string;
}

interface ImportMeta {
  readonly env: ImportMetaEnv;
}
