// Why a run went as it did; the person reads it.

export const MISSED_REASONS = {
  closed: 'приложение было закрыто',
  asleep: 'компьютер был выключен или спал',
  'signed-out': 'вы были не в аккаунте',
} as const;

export const START_UNKNOWN_REASON = 'приложение закрылось в момент запуска, и неизвестно, успела ли задача начаться';
export const INTERRUPTED_REASON = 'приложение перезапустилось, пока задача выполнялась';
export const TURN_FAILED_REASON = 'ход закончился ошибкой';
export const TURN_STOPPED_REASON = 'ход остановлен';
