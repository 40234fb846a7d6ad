interface ImportMetaEnv {
  /** A build for people, not for development. */
  readonly ORVANTA_PACKAGED: boolean;
  readonly ORVANTA_VERSION: string;
  /** The organisation's own server; empty where the build names none. */
  readonly ORVANTA_DEFAULT_SERVER_URL: string;
  /** Where Blender's add-on is downloaded from, by https; without it and its digest nothing is. */
  readonly ORVANTA_BLENDER_ADDON_URL?: string;
  readonly ORVANTA_BLENDER_ADDON_SHA256?: string;
}

interface ImportMeta {
  readonly env: ImportMetaEnv;
}
