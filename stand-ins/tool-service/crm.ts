/*
 * A deals service with tools to find a deal, add a note to it and delete it. All three work on the
 * one `crm` collection, whichever account calls, and what one call saves or removes the next one
 * sees. Find gives the ids that the other two take.
 */
import { refusal, success } from '../../src/shared/result.ts';
import { findByWords } from '../find-by-words.ts';
import { type PracticeService, textInputs } from './practice-service.ts';

interface Deal {
  readonly client: string;
  readonly subject: string;
  readonly stage: string;
  readonly amount: number;
  readonly notes: readonly string[];
}

/**
 * Tells the caller how to go on, so that a wrong number can be followed by a search.
 */
const noDeal = (id = '') => refusal(`There is no deal ${id}. Look its number up with find_deals.`);

export const CRM: PracticeService = {
  name: 'Сделки',
  signIn: 'for registered clients',
  tools: [
    {
      name: 'find_deals',
      description: 'Находит сделки по клиенту или этапу',
      inputSchema: textInputs({ query: 'Клиент или этап' }),
      group: 'read',
      run: ({ query = '' }, { recordsOf }) =>
        success(
          findByWords(recordsOf<Deal>('crm').all(), query, ({ id, client, subject, stage }) =>
            [id, client, subject, stage].join(' '),
          ),
        ),
    },
    {
      name: 'add_note',
      description: 'Добавляет заметку к сделке',
      inputSchema: textInputs({ deal: 'Номер сделки', text: 'Текст заметки' }),
      group: 'write',
      run({ deal: id = '', text = '' }, { recordsOf }) {
        const deals = recordsOf<Deal>('crm');
        // The id must match exactly; the search by words is left to `find_deals`.
        const deal = deals.all().find((each) => each.id === id);
        if (!deal) return noDeal(id);
        // Builds a new record with the note at the end, leaving the one that was read unchanged.
        // The id stays the same.
        const changed = { ...deal, notes: [...deal.notes, text] };
        deals.save(changed);
        return success(changed);
      },
    },
    {
      name: 'delete_deal',
      description: 'Удаляет сделку вместе с её историей',
      inputSchema: textInputs({ deal: 'Номер сделки' }),
      group: 'destructive',
      run: ({ deal: id = '' }, { recordsOf }) =>
        recordsOf<Deal>('crm').remove(id) ? success({ deleted: id }) : noDeal(id),
    },
  ],
};
