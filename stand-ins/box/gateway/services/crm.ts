import { refusal, success } from '../../../../src/shared/result.ts';
import { findByWords } from '../find-by-words.ts';
import { recordsOf, type ServiceTool } from './service-records.ts';

interface Deal {
  readonly client: string;
  readonly subject: string;
  readonly stage: string;
  readonly amount: number;
  readonly notes: readonly string[];
}

const noDeal = (id = '') => refusal(`There is no deal ${id}. Look its number up with find_deals.`);

export const CRM_TOOLS: Readonly<Record<string, ServiceTool>> = {
  find_deals: ({ query = '' }, { database }) =>
    success(
      findByWords(recordsOf<Deal>(database, 'crm').all(), query, ({ id, client, subject, stage }) =>
        [id, client, subject, stage].join(' '),
      ),
    ),

  add_note({ deal: id = '', text = '' }, { database }) {
    const deals = recordsOf<Deal>(database, 'crm');
    const deal = deals.all().find((each) => each.id === id);
    if (!deal) return noDeal(id);
    const changed = { ...deal, notes: [...deal.notes, text] };
    deals.save(changed);
    return success(changed);
  },

  delete_deal: ({ deal: id = '' }, { database }) =>
    recordsOf<Deal>(database, 'crm').remove(id) ? success({ deleted: id }) : noDeal(id),
};
