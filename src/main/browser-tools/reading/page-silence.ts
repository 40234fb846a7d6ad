import { PageTimedOut } from '../../../platform/web/page-tools.ts';

/** Reading goes on without what fails in passing, but a page that has stopped answering isn't asked again and again. */
export async function unlessUnanswered<Answer, Otherwise>(
  asked: Promise<Answer>,
  otherwise: (error: unknown) => Otherwise,
): Promise<Answer | Otherwise> {
  try {
    return await asked;
  } catch (error) {
    if (error instanceof PageTimedOut) throw error;
    return otherwise(error);
  }
}
