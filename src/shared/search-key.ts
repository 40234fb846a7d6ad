/** For comparing what people write: without regard to case, and «ё» as «е». */
export function searchKey(text: string): string {
  return text.toLocaleLowerCase('ru').replaceAll('ё', 'е');
}
