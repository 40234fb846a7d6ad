/** What a model writes, bit by bit. The next one is asked for when this one has been sent. */
export type Piece =
  | { readonly text: string }
  | { readonly reasoning: string }
  | { readonly call: { readonly tool: string; readonly args: string } }
  | { readonly silentMs: number }
  | { readonly breaksOff: true };

/** Word by word, each with the space behind it. */
export const inWords = (text: string): readonly string[] => text.match(/\S+\s*/g) ?? [];

/**
 * The pieces are made lazily, one for each word, and joined again they give the text back from its
 * first word on, line breaks included. Leading space is dropped, and an empty text yields nothing.
 */
export function* say(text: string): Iterable<Piece> {
  for (const word of inWords(text)) yield { text: word };
}

/**
 * Filler for `longText`, which goes through the paragraphs in this order and needs at least one
 * word in them.
 */
const PARAGRAPHS = [
  'Хороший отчёт начинается с вопроса, на который он отвечает. Если вопрос записан одной строкой, лишние страницы отпадают сами. Читатель видит вывод раньше, чем расчёты, и решает, идти ли глубже.',
  'Числа сравнивают с чем-то знакомым: с прошлым годом, с планом, с соседним отделом. Одинокое число ничего не говорит. Рядом с ним стоит указать, откуда оно взято и за какой день.',
  'Письмо читают на бегу, поэтому просьба стоит в первой строке, а срок рядом с ней. Подробности уходят ниже или в приложение. Если ответов ждут от нескольких людей, каждому пишут, что нужно именно от него.',
  'Договор проверяют дважды: сначала целиком, чтобы понять замысел, потом по пунктам. Во второй раз выписывают сроки, суммы и условия выхода. Расхождения между пунктами заметнее всего, когда эти выписки лежат рядом.',
  'Встреча без записи забывается за неделю. Хватает трёх строк: что решили, кто делает, к какому дню. Их отправляют всем в тот же вечер, пока участники ещё могут поправить друг друга.',
  'Большую работу делят так, чтобы каждая часть была полезна и без остальных. Первая часть показывает, верно ли понята задача. Исправить её стоит дёшево, а переделывать готовое целое не хочется никому.',
] as const;
/**
 * The blank line after each paragraph stays attached to its last word, because `inWords` keeps the
 * space behind a word. So paragraphs stay apart when the words are joined, also where the last one
 * is followed by the first again.
 */
const WORDS = PARAGRAPHS.flatMap((paragraph) => inWords(`${paragraph}\n\n`));

/** Plain prose of exactly so many words. */
export function* longText(words: number): Iterable<string> {
  // The remainder starts the words over when they run out, so the count may exceed their number.
  // Zero yields nothing.
  for (let written = 0; written < words; written += 1) yield WORDS[written % WORDS.length]!;
}
