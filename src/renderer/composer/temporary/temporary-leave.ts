export const TEMPORARY_LEAVE_TITLE = 'Покинуть временный чат?';
const TEMPORARY_LEAVE_BODY = 'Переписка не сохраняется — после ухода её не вернуть.';

/** What is at stake, with an answer being written or without. */
export function temporaryLeaveBody(answering: boolean): string {
  return answering ? `Ответ прервётся, а чат исчезнет. ${TEMPORARY_LEAVE_BODY}` : TEMPORARY_LEAVE_BODY;
}
