// What the model is told of a refused dashboard holds these: by them the interface tells the person.

export const SPEC_NOT_ACCEPTED = 'The spec was not accepted';
export const SPEC_REQUIRED = 'spec is required';
export const VERSION_TWO_ONLY = 'built in version 2 only';
export const ONE_BLOCK_CHANGED = 'changing one block by blockId';
export const CARD_NOT_OPENED = 'card was not opened';
/** The call was the last one allowed for its dashboard in this turn. */
export const SPEC_ATTEMPTS_SPENT = 'attempts on this dashboard are spent';

export const NOT_VALID_JSON = 'not valid JSON';
export const MUST_BE_JSON_OBJECT = 'must be a JSON object';
/** What is missing stands before these, by its name. */
export const NOT_IN_DATASETS = 'is not in datasets';
export const DATASET_UNAVAILABLE = 'is not available';
export const NO_SUCH_COLUMN = 'is not in the dataset';
export const ENC_REFERS_TO = 'enc refers to';
export const KEEP_VERSION_TWO = 'keep version: 2';

const POINT = '- ';

/** Each thing to mend has a line of its own. */
export const pointLines = (points: readonly string[]) => points.map((point) => `${POINT}${point}`);

export const pointsIn = (refusal: string): readonly string[] =>
  refusal
    .split('\n')
    .filter((line) => line.startsWith(POINT))
    .map((line) => line.slice(POINT.length).trim())
    .filter((point) => point !== '');
