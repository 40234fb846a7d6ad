import { isImageableFile } from '../../../contract/text-documents.ts';
import type { LibraryFileRef } from '../../../contract/tool-names.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { BoxLibrary, ConversionFailure } from '../../server/library/box-library.ts';
import type { Clock } from '../../time/clock.ts';
import { askUntilSettled } from './ask-until-settled.ts';

export interface ContentsDeps {
  readonly convert: BoxLibrary['convert'];
  readonly clock?: Clock | undefined;
}

/** What is in a file, as the model is shown it, once the server has prepared it. `cut`: of a document it got a part only. */
export async function readContents(
  { convert, clock }: ContentsDeps,
  { fileId, name }: LibraryFileRef,
  signal: AbortSignal,
): Promise<Result<string, ConversionFailure | 'cut'>> {
  const conversion = await askUntilSettled({
    ask: (until) => convert(fileId, until),
    isPreparing: (answer) => !answer.ok && answer.reason === 'preparing',
    signal,
    clock,
  });
  if (!conversion.ok) return conversion;
  const { markdown, truncated } = conversion.value;
  if (truncated && isImageableFile(name)) return refusal('cut');
  const cut = truncated ? '\nThe text was cut to fit; what is shown is not the whole file.' : '';
  return success(`Its contents:\n${markdown}${cut}`);
}
