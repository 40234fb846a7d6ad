/**
 * Gives the Russian label of a version, as «версия 3» for 3.
 */
export const versionLabel = (version: number) => `версия ${version}`;
