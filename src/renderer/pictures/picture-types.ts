/** Pictures that a model is given as they are, in the order of the file chooser. */
export const IMAGE_MIMES = ['image/png', 'image/jpeg', 'image/webp', 'image/gif'] as const;
