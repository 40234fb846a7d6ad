/** For comparing what people write: without regard to case, and "ё" as "е". */
export const plainLetters = (text: string) => text.normalize('NFC').toLowerCase().replaceAll('ё', 'е');
