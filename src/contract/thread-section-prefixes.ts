/**
 * Gives the prefixes, colon included, that precede a section's id.
 */
export const THREAD_SECTION_GROUP_PREFIX = 'group:';
export const THREAD_SECTION_PRESET_PREFIX = 'preset:';
