/*
 * Fills the catalogue with example connectors in different states, so that each way in and each
 * status can be seen. Everything goes through addConnector, which writes the connector, takes over
 * the tools of the practice service at that address and approves some of them. The connectors must
 * be added before the member's connection, which looks for the one with the slug crm. Nothing here
 * passes through the administrators' routes, so the examples have to keep the rules for slugs,
 * headers and path labels themselves.
 */
import type { ConnectorConnectionStatus } from '../../../src/contract/connector-states.ts';
import type { PersonalAccess, PersonalFieldDestination } from '../../../src/contract/personal-access.ts';
import type { PracticeService } from '../../tool-service/practice-service.ts';
import { serviceAt } from '../../tool-service/services.ts';
import { listed } from '../../tool-service/tool-service.ts';
import type { Entry } from '../access/catalogue.ts';
import type { BoxParts, ExamplePeople } from '../box-parts.ts';
import { connectionOf, keepConnection } from './connections.ts';
import { type ConnectorDetails, openConnectors } from './connector-catalogue.ts';
import { takeOverTools, toolsOf } from './connector-tools.ts';

/**
 * Only the slug and description must be given. Whatever else an example states replaces the
 * defaults in addConnector.
 */
type Example = Pick<ConnectorDetails, 'slug' | 'description'> &
  Partial<ConnectorDetails> &
  Partial<Pick<Entry, 'enabled' | 'scope'>>;

/** As if it had just been entered and its tools had been looked through. */
function addConnector(
  { database }: BoxParts,
  administrator: ExamplePeople['administrator'],
  name: string,
  url: string,
  { enabled = true, scope = { kind: 'box' }, ...own }: Example,
  isApproved = (_: PracticeService['tools'][number]) => true,
): Entry<ConnectorDetails> {
  // The service is found by host name alone, so all paths under projects.example share one service
  // and its tools.
  const service = serviceAt(new URL(url).hostname);
  const authMode = own.authMode ?? 'per_user';
  // Shared connectors count as tried at once. One that people connect to themselves is pending
  // until somebody has, and an address without a practice service has failed as unreachable, with
  // no tools.
  const status = service ? (authMode === 'shared' ? 'ok' : 'pending') : 'failed';
  const connector = openConnectors(database).add(
    {
      name,
      enabled,
      scope,
      details: {
        transport: 'http',
        config: { url },
        authMode,
        secret: null,
        oauth: null,
        personalAccess: null,
        probe: { status, error: service ? null : 'unreachable', checkedAt: new Date().toISOString() },
        ...own,
      },
    },
    administrator.id,
  );
  const tools = service?.tools ?? [];
  // Must come before the approvals, which update rows by tool name and would find none to change.
  takeOverTools(database, connector.id, tools.map(listed));
  for (const tool of tools.filter(isApproved)) {
    database.run(
      'UPDATE connector_tools SET approved = 1, group_confirmed = 1, decided_ms = ? WHERE connector_id = ? AND name = ?',
      Date.now(),
      connector.id,
      tool.name,
    );
  }
  return connector;
}

/**
 * The id is the name under which a value is stored, so it has to agree with the key: 'demo-key'
 * that the examples keep as access.
 */
const secretField = (label: string, hint: string, destination: PersonalFieldDestination) => ({
  id: 'key',
  label,
  secret: true,
  hint,
  destination,
});

const CRM_ACCESS: PersonalAccess = {
  fields: [
    secretField(
      'Ключ доступа',
      'Для пробы: demo-key — полный доступ, demo-read-only — мало прав, demo-withdrawn — отзовут после подключения, остальные ключи сервис не примет',
      { kind: 'header', name: 'Api-Key' },
    ),
  ],
};

/** One connector for each way in: a shared key, a key of one's own, and signing in at the service. */
export function addConnectorExamples(parts: BoxParts, { administrator }: ExamplePeople): void {
  // The hint is null because demo-key has eight characters, fewer than the twelve from which an
  // administrator's entry would get one.
  addConnector(parts, administrator, 'Справочник сотрудников', 'https://directory.example/mcp', {
    slug: 'directory',
    description: 'Кто где работает и кто сейчас в отпуске',
    authMode: 'shared',
    secret: { sealed: parts.secrets.seal('demo-key'), hint: null },
  });
  addConnector(parts, administrator, 'Сделки', 'https://crm.example/mcp', {
    slug: 'crm',
    description: 'Клиенты, сделки и заметки к ним',
    personalAccess: CRM_ACCESS,
  });
  // With neither a shared key nor personal access fields, signing in is the way that remains.
  addConnector(parts, administrator, 'Календарь', 'https://calendar.example/mcp', {
    slug: 'calendar',
    description: 'Встречи и приглашения',
  });
}

/** One personal service is connected from the start, so that the assistant has something to change. */
export function addConnectionExamples(parts: BoxParts, { member }: ExamplePeople): void {
  const connector = openConnectors(parts.database)
    .all()
    .find(({ details }) => details.slug === 'crm' && details.personalAccess);
  // An existing connection is left alone, whatever its status, so a repeated call doesn't
  // overwrite what the member has done since.
  if (!connector || connectionOf(parts.database, connector.id, member.id)) return;
  keepConnection(parts, { connectorId: connector.id, personId: member.id }, { key: 'demo-key' });
  // Somebody is connected now, so the pending probe from addConnector no longer fits. The details
  // are passed whole, with only the probe replaced.
  const probe = { status: 'ok', error: null, checkedAt: new Date().toISOString() } as const;
  openConnectors(parts.database).change(connector.id, { details: { ...connector.details, probe } });
}

const TRY_KEY = 'Для пробы подойдёт demo-key';

/** The other ways in, and every other state in which somebody can find a connector. */
export function addConnectorStates(parts: BoxParts, { member, administrator }: ExamplePeople): void {
  const { database } = parts;
  const add = (
    name: string,
    path: string,
    own: Example & { readonly status?: ConnectorConnectionStatus },
    isApproved = ({ group }: PracticeService['tools'][number]) => group === 'read',
  ) => {
    // The status belongs to the member's connection, not the connector. Left in, it would be
    // spread into the stored details.
    const { status, ...example } = own;
    const connector = addConnector(parts, administrator, name, `https://projects.example/${path}`, example, isApproved);
    const place = { connectorId: connector.id, personId: member.id };
    // Without a status no connection is written, and the member finds the connector as not yet
    // connected. The states used below are all inactive, so heldAccess never hands out this older
    // key.
    if (status) keepConnection(parts, place, { key: 'demo-older' }, status);
    return connector;
  };
  const withKey = (label: string, destination: PersonalFieldDestination): PersonalAccess => ({
    fields: [secretField(label, TRY_KEY, destination)],
  });

  // Approves changing tools as well as reading ones, and leaves out only the destructive group.
  const projects = add(
    'Проекты',
    'sign-in/mcp',
    { slug: 'projects', description: 'Задачи, сроки и исполнители', status: 'expired' },
    ({ group }) => group !== 'destructive',
  );
  // The service had one more tool once.
  const tools = serviceAt('projects.example')!.tools.map(listed);
  // Borrows the shape of the first real tool under another name. The first call below takes it
  // over with the rest and the second names the list without it, so the order of the two calls
  // makes it a tool that has gone.
  const gone = { ...tools[0]!, name: 'export_archive', description: 'Выгружает архив проекта' };
  takeOverTools(database, projects.id, [...tools, gone]);
  takeOverTools(database, projects.id, tools);
  // Ids are given when tools are taken over, so the tool is looked up by name first. If there is
  // none of that name, the step is skipped.
  const always = toolsOf(database, projects.id).find(({ name }) => name === 'move_deadline');
  if (always) database.run('UPDATE connector_tools SET always_ask = 1 WHERE id = ?', always.id);

  add('Проекты подрядчика', 'bearer/mcp', {
    slug: 'contractor',
    description: 'Что делает подрядчик и в какие сроки',
    personalAccess: withKey('Токен', { kind: 'bearer' }),
    status: 'key_rejected',
  });
  // The label {key} in the address and the name of the path destination must be the same, as a
  // person's value is put in at that place.
  add('Проекты филиала', 'path/{key}/mcp', {
    slug: 'branch',
    description: 'Задачи коллег из филиала',
    personalAccess: withKey('Ключ', { kind: 'path', name: 'key' }),
    status: 'needs_update',
  });
  add('Проекты партнёра', 'query/mcp', {
    slug: 'partner',
    description: 'Совместные задачи с партнёром',
    personalAccess: withKey('API-токен', { kind: 'query', name: 'token' }),
  });
  // Two fields make up one basic login. The second id comes after the spread and so replaces the
  // usual 'key' with 'password'.
  add('Проекты заказчика', 'basic/mcp', {
    slug: 'customer',
    description: 'Задачи на стороне заказчика',
    personalAccess: {
      fields: [
        {
          id: 'login',
          label: 'Логин',
          secret: false,
          hint: 'Для пробы подойдёт любой',
          destination: { kind: 'basic', part: 'user' },
        },
        { ...secretField('Пароль', TRY_KEY, { kind: 'basic', part: 'password' }), id: 'password' },
      ],
    },
  });

  // Looks for the earliest group that neither the member nor the administrator belongs to, to show
  // a connector kept for other people. If both together cover every group, this example is left
  // out.
  const other = database.first<{ id: string }>(
    'SELECT id FROM groups WHERE id NOT IN (SELECT group_id FROM group_members WHERE person_id IN (?, ?)) ORDER BY rowid',
    member.id,
    administrator.id,
  );
  if (other) {
    // A given config replaces the default one whole, so the address has to be repeated beside the
    // header name.
    add('Проекты отдела', 'header/mcp', {
      slug: 'department',
      description: 'Задачи одного отдела',
      authMode: 'shared',
      config: { url: 'https://projects.example/header/mcp', headerNames: ['Api-Key'] },
      secret: { sealed: parts.secrets.seal('demo-key'), hint: null },
      scope: { kind: 'group', groupId: other.id },
    });
  }
  // Switched off, but otherwise complete. No approval rule is passed, so all tools its service may
  // have are approved.
  addConnector(parts, administrator, 'Склад', 'https://warehouse.example/mcp', {
    slug: 'warehouse',
    description: 'Остатки и поставки',
    authMode: 'shared',
    secret: { sealed: parts.secrets.seal('demo-key'), hint: null },
    enabled: false,
  });
}
