/**
 * Gives moments as UTC texts by cutting their ISO form: 0 gives 1970-01-01 and 00:00:00.
 */
const partsOf = (milliseconds: number) => new Date(milliseconds).toISOString().split(/[T.]/);

export const utcDateText = (milliseconds: number) => partsOf(milliseconds)[0]!;
export const utcTimeText = (milliseconds: number) => partsOf(milliseconds)[1]!;
export const utcTimestampText = (milliseconds: number) => partsOf(milliseconds).slice(0, 2).join(' ');
