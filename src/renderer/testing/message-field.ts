/*
 * Finds the message box by its exact accessible name, so longer names containing the word don't
 * match.
 */
import { page } from 'vitest/browser';

export const messageField = page.getByRole('textbox', { name: 'Сообщение', exact: true });
