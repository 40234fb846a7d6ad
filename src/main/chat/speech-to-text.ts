/*
 * Sends a recording to the server to be written down and puts what goes wrong into words for the
 * person. A recording is decoded into a form, posted within the session, and its answer sorted by
 * status first and by shape second. Whether dictation can be offered is asked separately, and
 * there a failure counts as a no instead of a refusal.
 */
import { z } from 'zod';
import { DAILY_BUDGET_EXHAUSTED, GLOBAL_BUDGET_EXHAUSTED } from '../../contract/budgets.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import {
  TRANSCRIPTION_DURATION_FIELD,
  TRANSCRIPTION_FILE_FIELD,
  TRANSCRIPTION_LANGUAGE_FIELD,
  TRANSCRIPTION_PATH,
} from '../../contract/transcription.ts';
import type { Recording } from '../../shared/recording.ts';
import { type Result, refusal, success } from '../../shared/result.ts';
import { decodeLongDataUrl } from '../files/decode-long-data-url.ts';
import type { Logger } from '../log/logger.ts';
import type { ServerSession } from '../server/connection/server-session.ts';
import { sessionAnswer } from '../server/session-answer.ts';

/**
 * Two and a half minutes for the whole transcription request.
 */
const TRANSCRIPTION_TIMEOUT_MS = 150_000;

const UNREACHABLE = 'Сервер недоступен. Запись не отправлена.';
const UNREADABLE = 'Запись не удалось прочитать.';
const NO_TEXT = 'Распознавание вернуло пустой ответ.';
const NOT_RECOGNISED = 'Не удалось распознать запись.';

/**
 * Keyed by the error code in the server's body. The key type is unknown so that whatever stands in
 * that field can be looked up unchecked; a missing or strange code finds nothing and gets the
 * general wording.
 */
const REFUSALS: ReadonlyMap<unknown, string> = new Map([
  ['no_transcription_model', 'Распознавание речи не настроено. Обратитесь к администратору.'],
  ['provider_misconfigured', 'Распознавание речи настроено неверно. Обратитесь к администратору.'],
  [
    DAILY_BUDGET_EXHAUSTED,
    'Лимит на сегодня исчерпан. Он обновится в полночь по UTC (в 03:00 по Москве). История и файлы по-прежнему доступны.',
  ],
  [
    GLOBAL_BUDGET_EXHAUSTED,
    'Бесплатные мощности на сегодня закончились. Они вернутся после 03:00 по Москве. История и файлы по-прежнему доступны.',
  ],
  ['too_many_transcriptions', 'Слишком много записей сразу. Подождите пару секунд.'],
  ['recording_too_large', 'Запись слишком большая.'],
  ['recording_too_long', 'Запись слишком длинная.'],
  ['unsupported_media_type', 'Этот формат записи не поддерживается.'],
  ['upstream_timeout', 'Распознавание не ответило вовремя. Попробуйте ещё раз.'],
  ['upstream_unreachable', 'Не удалось связаться с распознаванием речи.'],
  ['upstream_error', 'Распознавание речи ответило ошибкой.'],
]);

/**
 * An empty text passes, so silence is a success, while a missing text or one of another type is
 * not.
 */
const transcriptSchema = z.object({ text: z.string() });

interface SpeechToTextDeps extends Pick<ServerSession, 'postForm' | 'request'> {
  readonly logger: Pick<Logger, 'warn'>;
}

export interface SpeechToText {
  transcribe(recording: Recording): Promise<Result<{ readonly text: string }>>;
  /** Whether the person has a model that writes speech down; never a refusal. */
  canTranscribe(): Promise<Result<boolean>>;
}

export function createSpeechToText({ postForm, request, logger }: SpeechToTextDeps): SpeechToText {
  return {
    async transcribe(recording) {
      const form = await formOf(recording);
      // Nothing has been sent at this point, so an unreadable recording costs no request.
      if (!form) return refusal(UNREADABLE);
      // Answers that concern the connection or the session are turned into refusals here; what
      // remains has a status and a body to judge.
      const answer = sessionAnswer(await postForm(TRANSCRIPTION_PATH, form, TRANSCRIPTION_TIMEOUT_MS), UNREACHABLE);
      if (!answer.ok) return answer;
      const { status, body } = answer.value;
      // Anything but exactly 200 is a refusal, other 2xx codes included. With 429 and
      // too_many_transcriptions the person is told to wait; a bare 500 falls through to the
      // general wording.
      if (status !== 200) return refusal(REFUSALS.get(asJsonObject(body).error) ?? NOT_RECOGNISED);
      const transcript = transcriptSchema.safeParse(body);
      return transcript.success ? success(transcript.data) : refusal(NO_TEXT);
    },

    async canTranscribe() {
      try {
        const reply = await request('transcriptionModels');
        // Unlike for a transcription, any 2xx will do here. No answer or another status means that
        // dictation isn't offered.
        if (reply.outcome !== 'response' || reply.status < 200 || reply.status > 299) return success(false);
        const { models } = asJsonObject(reply.body);
        return success(Array.isArray(models) && models.length > 0);
      } catch (error) {
        // A thrown error is logged and then counts as a no, which keeps the promise that callers
        // get no refusal.
        logger.warn('chat: could not read transcription models', { error });
        return success(false);
      }
    },
  };
}

async function formOf({ dataUrl, mime, durationMs, language }: Recording): Promise<FormData | null> {
  const content = await decodeLongDataUrl(dataUrl);
  if (!content) return null;
  const form = new FormData();
  // The type comes from the recording, not from its data URL, and the file name stays the same
  // whatever the type is.
  form.set(TRANSCRIPTION_FILE_FIELD, new Blob([content.bytes], { type: mime }), 'recording.webm');
  // Form fields are text, and the duration goes out in whole milliseconds.
  form.set(TRANSCRIPTION_DURATION_FIELD, String(Math.round(durationMs)));
  // Left out when missing or empty, so the server gets no blank language.
  if (language) form.set(TRANSCRIPTION_LANGUAGE_FIELD, language);
  return form;
}
