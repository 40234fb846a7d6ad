import { expect, test } from 'vitest';
import { dashboardOfCall } from './dashboard-of-call.ts';

test.each([
  [{ artifactId: 'abc', spec: { title: 'Sales' } }, 'id:abc'],
  [{ artifactId: '', spec: '{"title":" Sales "}' }, 'new:Sales'],
  [{ spec: '{"title":" Sales ","blocks":[{"id"' }, 'new:Sales'],
  [{ spec: { title: 3 } }, 'new:'],
  [{ spec: '{"title"' }, 'new:'],
  [{}, 'new:'],
])('a call with %j is about the dashboard %j', (args, dashboard) => {
  expect(dashboardOfCall(args)).toBe(dashboard);
});
