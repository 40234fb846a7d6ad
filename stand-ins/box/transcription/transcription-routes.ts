/*
 * Takes a recording as a multipart form and answers with a fixed sentence, without ever decoding
 * the sound. A request passes one check after another: a transcription model for the person, the
 * form's fields, the media type, the size and the duration. The first check that fails decides the
 * refusal.
 */
import { z } from 'zod';
import { documentMimeOf } from '../../../src/contract/document-mime.ts';
import {
  TRANSCRIPTION_DURATION_FIELD,
  TRANSCRIPTION_FILE_FIELD,
  TRANSCRIPTION_LANGUAGE_FIELD,
  TRANSCRIPTION_MAX_AUDIO_BYTES,
  TRANSCRIPTION_MAX_DURATION_MS,
  TRANSCRIPTION_PATH,
  transcriptionAudioMimeTypes,
} from '../../../src/contract/transcription.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { bytesBody, refuse } from '../checked-routes.ts';
import { modelsFor } from '../models/model-catalogue.ts';

export const PRACTICE_TRANSCRIPT = 'Здесь был бы текст вашей записи: пробный сервер речь не распознаёт.';

/**
 * Strict, so a form with an unknown field is refused. The duration comes as text: "1500" becomes
 * 1500, while "-1", "1.5" and an empty text fail.
 */
const recordingSchema = z.strictObject({
  [TRANSCRIPTION_FILE_FIELD]: z.instanceof(Blob),
  [TRANSCRIPTION_DURATION_FIELD]: z.string().regex(/^\d+$/).transform(Number),
  [TRANSCRIPTION_LANGUAGE_FIELD]: z.string().min(1).optional(),
});

export function transcriptionRoutes({ database, routes }: BoxParts): Routes {
  return {
    [`POST ${TRANSCRIPTION_PATH}`]: routes.forPeople(
      { body: bytesBody, answer: z.object({ text: z.string() }) },
      async ({ person, request, body }) => {
        if (modelsFor(database, person.id, 'transcription').length === 0) return refuse(503, 'no_transcription_model');
        // A body that can't be read as a form gives null, which the schema turns down like any
        // other wrong input.
        const recording = recordingSchema.safeParse(await readForm(body, request.headers['content-type']));
        if (!recording.success) return refuse(400, 'invalid_request', { message: z.prettifyError(recording.error) });
        const { [TRANSCRIPTION_FILE_FIELD]: sound, [TRANSCRIPTION_DURATION_FIELD]: durationMs } = recording.data;
        if (!transcriptionAudioMimeTypes.some((mime) => mime === documentMimeOf(sound.type))) {
          return refuse(415, 'unsupported_media_type');
        }
        if (sound.size > TRANSCRIPTION_MAX_AUDIO_BYTES) return refuse(413, 'recording_too_large');
        // The duration is what the sender states, not measured from the sound. Exactly the maximum
        // still passes.
        if (durationMs > TRANSCRIPTION_MAX_DURATION_MS) return refuse(413, 'recording_too_long');
        return { text: PRACTICE_TRANSCRIPT };
      },
    ),
  };
}

/** The fields of a multipart body; null when it is none. */
async function readForm(body: Buffer, contentType = ''): Promise<object | null> {
  // Response serves as the form parser here. It finds the boundary between the parts in the
  // content type, so the header has to be passed on.
  const form = new Response(new Uint8Array(body), { headers: { 'content-type': contentType } }).formData();
  return form.then(Object.fromEntries, () => null);
}
