import type { PersonalAccess } from '../../../src/contract/personal-access.ts';
import type { BoxParts, ExamplePeople } from '../box-parts.ts';
import { connectionOf, keepConnection } from './connections.ts';
import { type ConnectorDetails, openConnectors } from './connector-catalogue.ts';
import { takeOverTools } from './connector-tools.ts';
import { outsideServiceAt, probeConnector } from './outside-services.ts';

const CRM_ACCESS: PersonalAccess = {
  fields: [
    {
      id: 'key',
      label: 'Ключ доступа',
      secret: true,
      hint: 'Для пробы: demo-key — полный доступ, demo-read-only — мало прав, demo-withdrawn — отзовут после подключения, остальные ключи сервис не примет',
      destination: { kind: 'header', name: 'Api-Key' },
    },
  ],
};

/** One connector for each way in: a shared key, a key of one's own, and signing in at the service. */
export function addConnectorExamples(parts: BoxParts, { administrator }: ExamplePeople): void {
  const { database, secrets } = parts;
  const add = (
    name: string,
    host: string,
    own: Pick<ConnectorDetails, 'slug' | 'description'> & Partial<ConnectorDetails>,
  ) => {
    const config = { url: `https://${host}/mcp` };
    const connector = openConnectors(database).add(
      {
        name,
        enabled: true,
        scope: { kind: 'box' },
        details: {
          transport: 'http',
          config,
          authMode: 'per_user',
          secret: null,
          oauth: null,
          personalAccess: null,
          probe: null,
          ...own,
        },
      },
      administrator.id,
    );
    probeConnector(parts, connector);
    takeOverTools(database, connector.id, outsideServiceAt(config.url)!.tools);
    database.run(
      'UPDATE connector_tools SET approved = 1, group_confirmed = 1, decided_ms = ? WHERE connector_id = ?',
      Date.now(),
      connector.id,
    );
  };

  add('Справочник сотрудников', 'directory.example', {
    slug: 'directory',
    description: 'Кто где работает и кто сейчас в отпуске',
    authMode: 'shared',
    secret: { sealed: secrets.seal('demo-key'), hint: null },
  });
  add('Сделки', 'crm.example', {
    slug: 'crm',
    description: 'Клиенты, сделки и заметки к ним',
    personalAccess: CRM_ACCESS,
  });
  add('Календарь', 'calendar.example', { slug: 'calendar', description: 'Встречи и приглашения' });
}

/** One personal service is connected from the start, so that the assistant has something to change. */
export function addConnectionExamples(parts: BoxParts, { member }: ExamplePeople): void {
  const connector = openConnectors(parts.database)
    .all()
    .find(({ details }) => details.slug === 'crm' && details.personalAccess);
  if (!connector || connectionOf(parts.database, connector.id, member.id)) return;
  keepConnection(parts, { connectorId: connector.id, personId: member.id, credentials: { key: 'demo-key' } });
  probeConnector(parts, connector);
}
