/*
 * Holds the wording and the order of trust for the grades a number can have, and draws the badge
 * for one grade. The table serves more than the badge: worstGrade in provenance.ts compares the
 * ranks, and originLine puts the labels into tooltips.
 */
import './origins.css';
import type { Grade } from '../../../dashboard-spec/vocabulary.ts';

interface GradeInfo {
  readonly label: string;
  /** A higher one means less trust. */
  readonly rank: number;
  /** The person should check the number. */
  readonly marked: boolean;
  readonly hint: string;
}

/**
 * Ranks run from 0 for file_exact to 6 for model_knowledge and should stay distinct, because the
 * comparison is a strict "greater than": of two equal ranks the one met first would win. The
 * Record type makes a new Grade fail to compile until it gets an entry here.
 */
export const GRADE_INFO: Readonly<Record<Grade, GradeInfo>> = {
  file_exact: { label: 'из файла', rank: 0, marked: false, hint: 'Цифра взята из файла как есть' },
  file_extracted: { label: 'извлечено', rank: 1, marked: false, hint: 'Извлечено из документа (таблица, текст)' },
  file_perceived: {
    label: 'распознано',
    rank: 2,
    marked: false,
    hint: 'Распознано со скана или картинки — возможны ошибки',
  },
  user_words: { label: 'со слов', rank: 3, marked: false, hint: 'Пользователь сказал это в чате' },
  model_interpretation: {
    label: 'посчитано моделью',
    rank: 4,
    marked: true,
    hint: 'Модель посчитала или сделала вывод — проверьте',
  },
  external: { label: 'из интернета', rank: 5, marked: true, hint: 'Взято из внешнего источника' },
  model_knowledge: {
    label: 'со слов модели',
    rank: 6,
    marked: true,
    hint: 'Модель знает это сама, без источника — проверьте',
  },
};

/** Computed numbers and those of a file are the usual ones: they need no badge. */
const UNMARKED: ReadonlySet<Grade> = new Set<Grade>(['model_interpretation', 'file_exact']);

export function GradeBadge({ grade }: { readonly grade: Grade }) {
  // Grades in UNMARKED still need their entries in GRADE_INFO, since tooltips read the labels.
  if (UNMARKED.has(grade)) return null;
  const { label, marked, hint } = GRADE_INFO[grade];
  return (
    <span data-grade={grade} title={hint} className={marked ? 'grade marked' : 'grade'}>
      {marked && <span aria-hidden="true">◇ </span>}
      {label}
    </span>
  );
}
