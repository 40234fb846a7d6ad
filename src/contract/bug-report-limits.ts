// They stand apart from the schemas, which the interface page needn't load.

export const BUG_REPORT_MAX_MESSAGE_CHARS = 4000;
export const BUG_REPORT_MAX_IMAGES = 5;
export const BUG_REPORT_MAX_IMAGE_BYTES = 8 * 1024 * 1024;
export const BUG_REPORT_IMAGE_MIMES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'] as const;
