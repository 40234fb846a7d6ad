/*
 * Tries dictation against a test box, from the recording to the words that a person reads. Each
 * test opens its own box and signed-in session; faults set on the box then stand in for the
 * answers that it wouldn't give by itself. The same box also decides whether dictation is offered
 * at all.
 */
import { expect, test } from 'vitest';
import { PRACTICE_TRANSCRIPT } from '../../../stand-ins/box/transcription/transcription-routes.ts';
import { TRANSCRIPTION_PATH } from '../../contract/transcription.ts';
import { refusal, success } from '../../shared/result.ts';
import { startTestBox, testSession } from '../server/test-box.ts';
import { createTestLog } from '../server/test-log.ts';
import { createSpeechToText } from './speech-to-text.ts';

/**
 * The duration isn't whole on purpose of the rounding: 1234.5 is sent as 1235.
 */
const recording = {
  dataUrl: 'data:audio/webm;codecs=opus;base64,AAAA',
  mime: 'audio/webm;codecs=opus',
  durationMs: 1234.5,
};

/**
 * With examples off, the box has no model for transcription, which the last test relies on.
 */
async function openSpeechToText(examples = true) {
  const { box, signIn } = await startTestBox({ examples });
  const session = testSession(await signIn());
  const { logger, lines } = createTestLog();
  return { box, session, lines, ...createSpeechToText({ ...session, logger }) };
}

test('what was said comes back as text, or as a reason that a person can act on', async () => {
  const { box, session, transcribe } = await openSpeechToText();
  expect(await transcribe({ ...recording, language: '' })).toEqual(success({ text: PRACTICE_TRANSCRIPT }));
  expect(await transcribe({ ...recording, language: 'ru' })).toEqual(success({ text: PRACTICE_TRANSCRIPT }));
  // This one fails while the data URL is decoded, before anything is sent. The wrong format below
  // does go out, since the type isn't checked on this side, and the box's answer is put into
  // words.
  expect(await transcribe({ ...recording, dataUrl: 'blob:1' })).toEqual(refusal('Запись не удалось прочитать.'));
  expect(await transcribe({ ...recording, mime: 'video/webm' })).toEqual(
    refusal('Этот формат записи не поддерживается.'),
  );

  // A silent recording is no failure.
  box.fail(`POST ${TRANSCRIPTION_PATH}`, { status: 200, body: { text: '' } }, 1);
  expect(await transcribe(recording)).toEqual(success({ text: '' }));

  // The order matters: the 401 ends the session, so it has to come last, or the faults after it
  // would be hidden behind the expired session.
  const answers = [
    [
      { status: 429, body: { error: 'too_many_transcriptions' } },
      'Слишком много записей сразу. Подождите пару секунд.',
    ],
    ['malformed', 'Распознавание вернуло пустой ответ.'],
    [{ status: 500 }, 'Не удалось распознать запись.'],
    ['break', 'Сервер недоступен. Запись не отправлена.'],
    [{ status: 401 }, 'Сессия истекла. Войдите заново.'],
  ] as const;
  for (const [fault, reason] of answers) {
    // Set anew for each round and for one request, so no fault reaches into the next round.
    box.fail(`POST ${TRANSCRIPTION_PATH}`, fault, 1);
    expect(await transcribe(recording)).toEqual(refusal(reason));
  }
  expect(session.getToken()).toBeNull();
  // No fault is set any more: the refusal now comes from the session that the 401 has ended.
  expect(await transcribe(recording)).toEqual(refusal('Сессия истекла. Войдите заново.'));
});

test('people are offered dictation only where a model writes it down', async () => {
  const { box, canTranscribe } = await openSpeechToText();
  expect(await canTranscribe()).toEqual(success(true));
  // The body names a model although the status is 404, which proves that the status is looked at
  // before the list.
  box.fail('GET /v1/models', { status: 404, body: { models: ['?'] } }, 1);
  expect(await canTranscribe()).toEqual(success(false));
  const without = await openSpeechToText(false);
  expect(await without.canTranscribe()).toEqual(success(false));
  expect(await without.transcribe(recording)).toEqual(
    refusal('Распознавание речи не настроено. Обратитесь к администратору.'),
  );
});
