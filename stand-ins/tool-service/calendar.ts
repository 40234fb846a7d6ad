/*
 * A calendar service with two tools, one that lists a day's meetings and one that adds a meeting.
 * The list joins the fixed weekly meetings with those saved for the caller's account. Moments are
 * kept as text of one shape, date, space, time, and both the filter by day and the ordering rely
 * on that.
 */
import { refusal, success } from '../../src/shared/result.ts';
import { newIdentifier } from '../box/storage/new-identifier.ts';
import { type Caller, type PracticeService, readDay, textInputs } from './practice-service.ts';

interface Meeting {
  readonly title: string;
  /** Such as `2026-03-05 10:00`. */
  readonly start: string;
  readonly end: string;
}

/**
 * Takes a `T` or a space between date and time and ignores what follows the minutes:
 * `2026-03-05T10:00:00Z` is kept as `2026-03-05 10:00`.
 */
const MOMENT = /^(\d{4}-\d\d-\d\d)[T ]((?:[01]\d|2[0-3]):[0-5]\d)/;

/** The same every week, from Sunday on. */
const STANDING: readonly (readonly (readonly [title: string, start: string, end: string])[])[] = [
  [],
  [['Планёрка отдела', '10:00', '10:30']],
  [['Созвон с подрядчиком', '12:00', '12:45']],
  [['Разговор с руководителем', '15:00', '15:30']],
  [['Обзор проектов', '11:00', '12:00']],
  [['Итоги недели', '16:00', '16:30']],
  [],
];

const ownMeetings = ({ recordsOf, account }: Caller) => recordsOf<Meeting>(`calendar of ${account}`);

export const CALENDAR: PracticeService = {
  name: 'Календарь',
  signIn: 'open',
  tools: [
    {
      name: 'list_events',
      description: 'Показывает встречи за день',
      inputSchema: textInputs({ date: 'День, ГГГГ-ММ-ДД' }),
      group: 'read',
      run({ date = '' }, caller) {
        const day = readDay(date);
        if (!day.ok) return day;
        // `getUTCDay` counts from 0 for Sunday, as `STANDING` does, so the index always finds a
        // row.
        const standing = STANDING[day.value.getUTCDay()]!.map(([title, start, end]) => {
          return { title, start: `${date} ${start}`, end: `${date} ${end}` };
        });
        const own = ownMeetings(caller)
          .all()
          .filter(({ start }) => start.startsWith(date));
        return success([...standing, ...own].toSorted((a, b) => a.start.localeCompare(b.start)));
      },
    },
    {
      name: 'create_event',
      description: 'Создаёт встречу и рассылает приглашения',
      inputSchema: textInputs({ title: 'Название', start: 'Начало', end: 'Конец' }),
      group: 'write',
      run({ title = '', start = '', end = '' }, caller) {
        const moments = [start, end].map((moment) => MOMENT.exec(moment)?.slice(1).join(' '));
        const [from, to] = moments;
        // With every part zero-padded, comparing the texts compares the times. A moment that
        // didn't match is undefined and is refused here, before anything is saved.
        if (!from || !to || from >= to) {
          return refusal('start and end must look like 2026-03-05 10:00, and the end must be later.');
        }
        const meeting = { id: newIdentifier(), title, start: from, end: to };
        ownMeetings(caller).save(meeting);
        return success(meeting);
      },
    },
  ],
};
