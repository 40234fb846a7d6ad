import { expect, test } from 'vitest';
import { readConnectorRecords, readConnectorTools } from './connector-records.ts';

const field = (name: string) => ({ id: 'key', label: 'Ключ', destination: { kind: 'header', name } });

test('a connector is read with what is missing filled in, and a broken way in not at all', () => {
  const connectors = [
    { id: 'crm', config: { url: 'https://crm.example', headerNames: ['X-Key', 5] }, probe: { status: 'ok' } },
    {
      id: 'hr',
      authMode: 'per_user',
      enabled: false,
      personalAccess: { fields: [field('X-Key')] },
      scope: { kind: 'group', groupId: '' },
    },
    { id: 'bad', personalAccess: { fields: [field('X-Key'), field('Content-Type')] } },
    { name: 'nobody' },
  ];
  const [crm, hr, bad, ...others] = readConnectorRecords({ connectors });
  expect(crm).toMatchObject({ name: 'crm', slug: '', authMode: 'shared', headerNames: ['X-Key'], probeOk: true });
  expect(hr).toMatchObject({ enabled: false, scope: { kind: 'box' }, personalAccess: { fields: [{ secret: true }] } });
  expect([bad?.personalAccess, others]).toEqual([null, []]);
});

test('a list of tools that can’t be read is no empty list, and a tool without its mark can’t be approved', () => {
  expect(readConnectorTools({})).toBeNull();
  const tools = [
    { id: '1', name: 'find', contentHash: 'abc', group: 'admin' },
    { id: '2', name: 'send' },
  ];
  expect(readConnectorTools({ tools })).toMatchObject([{ name: 'find', group: 'write', approved: false }]);
});
