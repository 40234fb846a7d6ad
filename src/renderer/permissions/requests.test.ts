/*
 * Raw engine events go through the real parsers here, and the requests that come out are put into
 * a list of asked requests or handed straight to the routing helpers. The list is driven in the
 * order the app uses: a request is taken, moved to waiting, then to answering and answered. Table
 * tests cover the odd inputs, such as empty or missing ids.
 */
import { expect, test } from 'vitest';
import { SessionKinship } from '../../shared/session-kinship.ts';
import { createLiveStore } from '../live/live-store.ts';
import { createAskedRequests, pendingIn } from './asked-requests.ts';
import {
  type PermissionRequest,
  parsePermissionRequest,
  repliedPermissionID,
  targetsOf,
} from './permission-request.ts';
import { answeredQuestionID, parseQuestionRequest } from './question-request.ts';
import { coveredBySite, siteWithoutOwner } from './request-routing.ts';

/**
 * Serves the site test at the end. The live stores below don't know this kinship and have to be
 * seeded on their own.
 */
const kinship = new SessionKinship();
kinship.record({ id: 'subtask', parentID: 'chat' });

const event = (type: string, properties: object) => ({
  type,
  sessionID: null,
  directory: '/chat',
  properties: { ...properties },
});
const permission = (id: string, sessionID: string, metadata = {}): PermissionRequest =>
  parsePermissionRequest(event('permission.asked', { id, sessionID, permission: 'browser_site', metadata }))!;

test('a chat shows the oldest request of its whole family, and each only once', () => {
  const live = createLiveStore();
  const asked = createAskedRequests(live);
  asked.follow();
  const requests = [permission('a', 'elsewhere'), permission('b', 'subtask'), permission('c', 'chat')];
  // `b` is told twice, and the list below still has three entries in the order of arrival.
  for (const request of [...requests, requests[1]!]) if (asked.take(request)) asked.move(request.id, 'waiting');
  const shownIn = (chatID: string | null) => pendingIn(asked.state, chatID).permission?.request ?? null;
  expect(asked.state.shown.map(({ request }) => request)).toEqual(requests);
  // Without the kinship `subtask` counts as a chat of its own, so the younger `c` is shown before
  // `b`.
  expect(shownIn('chat')).toBe(requests[2]);
  // Whose subtask asks may be known only later.
  live.seedKinship([{ id: 'subtask', parentID: 'chat' }]);
  expect(shownIn('chat')).toBe(requests[1]);
  asked.move('b', 'answered');
  expect(shownIn('chat')).toBe(requests[2]);
  expect(shownIn(null)).toBeNull();
});

test('a request is given one answer at a time, and none once it has one', () => {
  const asked = createAskedRequests(createLiveStore());
  const answer = () => asked.move('a', 'answering');
  asked.take(permission('a', 'chat'));
  asked.move('a', 'waiting');
  expect([answer(), answer()]).toEqual([true, false]);
  // The answer was lost.
  expect([asked.move('a', 'waiting'), answer()]).toEqual([true, true]);
  asked.move('a', 'answered');
  // Answered is final: an event that comes late can neither bring the request back nor have it
  // taken again.
  expect([asked.move('a', 'waiting'), answer(), asked.take(permission('a', 'chat'))]).toEqual([false, false, false]);
  expect(asked.state.shown).toEqual([]);
});

test('the questions that can be read keep their place among all that await an answer', () => {
  const yes = { label: 'Да', description: '' };
  const ask = {
    id: 'que_1',
    sessionID: 'subtask',
    tool: { callID: 'call_1' },
    questions: [
      { question: 'Продолжить?', header: 'Дальше', options: [yes, { label: '' }] },
      { question: 'Как назвать?', header: 'Имя', options: [yes, { label: '' }], custom: true },
    ],
  };
  const request = parseQuestionRequest(event('question.v2.asked', ask))!;
  // Both questions have an option without a label. The first allows no free answer and is left
  // out; the second does and stays, with its old index 1 and the total of 2, so its place isn't
  // lost.
  expect(request).toEqual({
    id: 'que_1',
    sessionID: 'subtask',
    folder: '/chat',
    messageID: null,
    callID: 'call_1',
    total: 2,
    questions: [
      {
        index: 1,
        question: 'Как назвать?',
        header: 'Имя',
        options: [{ label: 'Да', description: null }],
        multiple: false,
        custom: true,
      },
    ],
  });
  expect(parseQuestionRequest(event('question.replied', ask))).toBeNull();
});

// The third row is where the two differ: an empty `requestID` gives no permission at all, while
// the question falls back to `id`.
test.each([
  [{ requestID: 'one', id: 'two' }, 'one', 'one'],
  [{ id: 'two' }, 'two', 'two'],
  [{ requestID: '', id: 'two' }, null, 'two'],
  [{ requestID: 7 }, null, null],
])('an answer with %j names the permission %s and the question %s', (properties, permissionID, questionID) => {
  expect(repliedPermissionID(properties)).toBe(permissionID);
  expect(answeredQuestionID(event('question.v2.rejected', properties))).toBe(questionID);
});

// Navigation counts only once pages were read, input counts regardless. Otherwise `outbound` isn't
// set to false but left out, hence undefined.
test.each([
  [{ url: 'https://shop.example/', navigation: true }, false, undefined],
  [{ url: 'https://shop.example/', navigation: true }, true, true],
  [{ url: 'https://shop.example/', input: true }, false, true],
  [{}, true, undefined],
])(
  'a website asked for by no open chat (%j, pages read: %s) may carry something out: %s',
  (metadata, read, outbound) => {
    const { request } = siteWithoutOwner(permission('a', 'chat', metadata), { read });
    expect(request.agentSite?.outbound).toBe(outbound);
  },
);

test('allowing a site answers what waits for it in the same chat', () => {
  const outbound = { site: 'shop.example' };
  const queue = [
    { ...permission('a', 'subtask'), outbound },
    { ...permission('b', 'elsewhere'), outbound },
    { ...permission('c', 'chat'), outbound: { site: null } },
  ];
  // `b` names the same site but belongs to another chat, and the null site of `c` matches nothing.
  expect(coveredBySite(queue, kinship, { site: 'shop.example', sessionID: 'chat' })).toEqual([queue[0]]);
});

test('a path is judged as it was written and as it really is', () => {
  const request = permission('a', 'chat', { filepath: '/a', resolvedPath: '/b' });
  // A link can lead elsewhere than its name says, so neither path can stand in for the other.
  expect(targetsOf(request)).toEqual(['/a', '/b']);
  expect(targetsOf({ ...request, path: null })).toEqual(['/b']);
});
