/** Pictures that a model is given as they are, in the order of the file chooser. */
export const IMAGE_MIMES = ['image/png', 'image/jpeg', 'image/webp', 'image/gif'] as const;

const TYPES: ReadonlySet<string> = new Set(IMAGE_MIMES);
const PREFIX_CHARS = 64;
const PICTURE_PREFIX = new RegExp(`^data:(?:${IMAGE_MIMES.join('|')});base64,`);

export const isPictureType = (type: string) => TYPES.has(type);

/** Whether an address holds a picture itself, which can then be copied and saved. */
export const isPictureUrl = (url: string) => PICTURE_PREFIX.test(url.slice(0, PREFIX_CHARS));
