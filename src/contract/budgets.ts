/** The person's budget for the day is used up. */
export const DAILY_BUDGET_EXHAUSTED = 'daily_budget_exhausted';
/** The whole organisation's budget for the day is used up. */
export const GLOBAL_BUDGET_EXHAUSTED = 'global_budget_exhausted';

/** Whole bodies of the refusals of model calls, with status 402; a body that differs in any character is none. */
export const DAILY_BUDGET_REFUSAL_BODY = JSON.stringify({ error: DAILY_BUDGET_EXHAUSTED });
export const GLOBAL_BUDGET_REFUSAL_BODY = JSON.stringify({ error: GLOBAL_BUDGET_EXHAUSTED });
