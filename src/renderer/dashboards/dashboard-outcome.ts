import { SHOW_ARTIFACT } from '../../contract/tool-names.ts';
import {
  type ArtifactAttempt,
  type ArtifactReceipt,
  readArtifactAttempts,
  readArtifactReceipt,
  shownSpecOf,
} from '../../dashboard-spec/artifact-receipt.ts';
import { writtenSpec } from '../../dashboard-spec/read-spec-input.ts';
import {
  CARD_NOT_OPENED,
  ONE_BLOCK_CHANGED,
  pointsIn,
  SPEC_REQUIRED,
  VERSION_TWO_ONLY,
} from '../../dashboard-spec/refusal-phrases.ts';
import type { MessagePart } from '../thread-runtime/thread-message.ts';

/** One version of a dashboard, as a call in the chat has shown it. */
interface ShownVersion extends ArtifactReceipt {
  readonly callId: string;
  readonly spec: unknown;
  /** What was refused before it; absent when it was built at once. */
  readonly attempts?: readonly ArtifactAttempt[];
}

export function shownVersion(part: MessagePart): ShownVersion | null {
  if (part.type !== 'tool-call' || part.toolName !== SHOW_ARTIFACT || part.isError) return null;
  const metadata = part.artifact?.metadata;
  const receipt = readArtifactReceipt(metadata);
  if (!receipt) return null;
  const attempts = readArtifactAttempts(metadata);
  return {
    ...receipt,
    callId: part.toolCallId,
    spec: shownSpecOf(part.args, metadata),
    ...(attempts.length > 0 && { attempts }),
  };
}

/** Until its turn ends, a version of this kind may still be replaced by a better one. */
export const isTurnDraft = ({ spec }: ShownVersion): boolean => writtenSpec(spec).version === 2;

const SHOWN_REASONS = 2;

const UNFIXED = 'модель собрала дашборд с ошибками и не смогла их исправить';

/** What the model was told, and how the person is told. */
const REASONS: readonly (readonly [RegExp | string, string])[] = [
  [
    /dataset "[^"]*"(?: version \d+)? is not available/i,
    'данные файла недоступны — возможно, файл удалён или заменён новой версией',
  ],
  [/"[^"]*" is not in datasets/i, 'дашборд ссылается на данные, которых нет в этом чате'],
  [/not valid JSON|must be a JSON object/i, 'ответ модели пришёл повреждённым, и починить его не удалось'],
  [/could not be computed|took too long|too long to compute/i, 'не получилось посчитать данные для графика'],
  [/too large|larger than|over the \d+ MB/i, 'данных слишком много для дашборда'],
  [/cannot drop back|keep version: 2/i, 'модель попыталась заменить расчёт по файлу числами, вписанными вручную'],
  [VERSION_TWO_ONLY, 'модель вписала числа вручную, а не посчитала их по данным'],
  [ONE_BLOCK_CHANGED, 'модель попыталась поправить один блок, а не прислать дашборд целиком'],
  [/does not output|enc refers to/i, 'график ссылается на показатель, которого нет в посчитанных данных'],
  [CARD_NOT_OPENED, 'модель сначала открыла описание типа графика'],
  [SPEC_REQUIRED, 'модель не прислала дашборд'],
];

export const unbuiltReason = (result?: string) => `Не получилось собрать дашборд: ${personReasons(result)}`;

/** Why a dashboard was refused; what the person can understand goes before the rest. */
export function personReasons(result = ''): string {
  const points = pointsIn(result);
  const reasons = new Set((points.length > 0 ? points : [result]).map(personReason));
  if (reasons.size > 1) reasons.delete(UNFIXED);
  return [...reasons].slice(0, SHOWN_REASONS).join('; ');
}

function personReason(point: string): string {
  const column = /column "([^"]*)" is not in the dataset/i.exec(point)?.[1];
  if (column !== undefined) return `не нашёл в данных колонку «${column}»`;
  return REASONS.find(([phrase]) => point.search(phrase) >= 0)?.[1] ?? UNFIXED;
}
