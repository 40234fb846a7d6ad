/*
 * Decides whether a turn may go to the engine, and lets the engine catch up with changed skills
 * and models on the way. Skills are checked for every turn, models only if the engine doesn't know
 * the model or the message carries a picture or PDF. The first check that fails ends it with a
 * text for the person, and both get the same leave to restart.
 */
import type { ChatRefusal } from '../../../shared/chat-result.ts';
import type { PromptPart, PromptRequest } from '../../../shared/prompt-request.ts';
import { refusal, type Success, success } from '../../../shared/result.ts';
import type { OpencodeSupervisor } from '../../engine/supervisor/opencode-supervisor.ts';
import type { Logger } from '../../log/logger.ts';

const SKILLS_BUSY =
  'Доступ к навыку изменился. Дождитесь ответа в соседнем чате — обновить набор посреди него значит его оборвать.';
const SKILLS_FAILED =
  'Доступ к навыку изменился, но обновить набор не удалось. Нажмите «Повторить» и отправьте сообщение ещё раз.';
const MODEL_GONE = 'Эта модель больше недоступна — выберите другую.';
const SERVER_GONE = 'Не удалось связаться с сервером — ход не отправлен. Попробуйте ещё раз.';

/**
 * The verdicts of the model check that refuse a turn; each needs its text in both halves of the
 * record below.
 */
type ModelTrouble = 'unlisted' | 'unreachable' | 'busy' | 'failed';

const MODEL_REFUSALS: Readonly<Record<'new' | 'known', Readonly<Record<ModelTrouble, string>>>> = {
  new: {
    unlisted: MODEL_GONE,
    unreachable: SERVER_GONE,
    busy: 'Эта модель только что появилась. Дождитесь ответа в соседнем чате и нажмите «Сгенерировать заново».',
    failed:
      'Эта модель только что появилась, но подключить её не удалось. Нажмите «Повторить», а затем «Сгенерировать заново».',
  },
  known: {
    unlisted: MODEL_GONE,
    unreachable: SERVER_GONE,
    busy: 'Настройки модели изменились. Дождитесь ответа в соседнем чате и нажмите «Сгенерировать заново».',
    failed:
      'Настройки модели изменились, но обновить это не удалось. Нажмите «Повторить», а затем «Сгенерировать заново».',
  },
};

/** `engineBusy` marks what only another chat's turn stands in the way of. */
export type TurnCheck = Success<null> | (ChatRefusal & { readonly engineBusy?: true });

type CheckedEngine = Pick<OpencodeSupervisor, 'knowsModel' | 'syncModelsIfChanged' | 'syncSkillsIfChanged'>;

/**
 * Brings the engine in line with the server before a turn: what the person may use has changed since it started. Another
 * chat's answer is never cut off for that; the turn is refused instead.
 */
export async function checkTurn(
  engine: CheckedEngine,
  { modelID, parts, busyElsewhere }: Pick<PromptRequest, 'modelID' | 'parts' | 'busyElsewhere'>,
  logger: Logger,
): Promise<TurnCheck> {
  // Handed to both checks: with another chat busy, the engine may not be restarted for either.
  const mayRestart = !busyElsewhere;
  const skills = await engine.syncSkillsIfChanged(mayRestart);
  if (skills === 'busy' || skills === 'failed') {
    logger.warn('chat: the skill check refused the turn', { verdict: skills });
    return skills === 'busy' ? { ...refusal(SKILLS_BUSY), engineBusy: true } : refusal(SKILLS_FAILED);
  }
  // Read before the models are synced, since that can make the model known. It chooses the texts
  // and decides whether the model is looked up again at the end.
  const isNew = !engine.knowsModel(modelID);
  // Plain text to a known model ends here, without the model check.
  if (!isNew && !parts.some(isPictureOrPdf)) return success(null);
  const refusals = MODEL_REFUSALS[isNew ? 'new' : 'known'];
  const verdict = await engine.syncModelsIfChanged(modelID, mayRestart);
  if (verdict !== 'unchanged' && verdict !== 'synced') {
    logger.warn('chat: the model input check refused the turn', { verdict, isNew });
    // Spreading false adds nothing, so `engineBusy` is absent, not false, for the other verdicts.
    return { ...refusal(refusals[verdict]), ...(verdict === 'busy' && { engineBusy: true }) };
  }
  // Even «unchanged» or «synced» doesn't prove that the engine has the new model, so it is asked
  // once more.
  if (isNew && !engine.knowsModel(modelID)) {
    logger.warn('chat: the engine still does not know the model after the check', { modelID });
    return refusal(refusals.failed);
  }
  return success(null);
}

const isPictureOrPdf = (part: PromptPart) =>
  part.type === 'file' && (part.mime.startsWith('image/') || part.mime === 'application/pdf');
