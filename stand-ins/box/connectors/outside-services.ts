import type { ConnectorToolGroup } from '../../../src/contract/connectors.ts';

export interface ServiceTool {
  readonly name: string;
  readonly description: string;
  readonly inputSchema: object;
  /** What the service says of itself; an administrator may see it otherwise. */
  readonly group: ConnectorToolGroup;
}

interface OutsideService {
  readonly tools: readonly ServiceTool[];
  /** Whether people can sign in there, and whether the organisation must have registered a client for that. */
  readonly signIn: 'none' | 'open' | 'for registered clients';
}

/** What the example services say to a key. All others are rejected. */
const KEYS: Readonly<Record<string, 'ok' | 'limited_access'>> = {
  'demo-key': 'ok',
  'demo-read-only': 'limited_access',
};

const inputs = (properties: Readonly<Record<string, string>>) => ({
  type: 'object',
  properties: Object.fromEntries(
    Object.entries(properties).map(([name, description]) => [name, { type: 'string', description }]),
  ),
  required: Object.keys(properties),
});

/** No outside service can be reached from here: these few play them, by the host of their address. */
const SERVICES: Readonly<Record<string, OutsideService>> = {
  'directory.example': {
    signIn: 'none',
    tools: [
      {
        name: 'find_employee',
        description: 'Находит сотрудника по имени, должности или отделу',
        inputSchema: inputs({ query: 'Имя, должность или отдел' }),
        group: 'read',
      },
      {
        name: 'list_absences',
        description: 'Показывает, кто в отпуске или в командировке в указанный день',
        inputSchema: inputs({ date: 'День, ГГГГ-ММ-ДД' }),
        group: 'read',
      },
    ],
  },
  'crm.example': {
    signIn: 'for registered clients',
    tools: [
      {
        name: 'find_deals',
        description: 'Находит сделки по клиенту или этапу',
        inputSchema: inputs({ query: 'Клиент или этап' }),
        group: 'read',
      },
      {
        name: 'add_note',
        description: 'Добавляет заметку к сделке',
        inputSchema: inputs({ deal: 'Номер сделки', text: 'Текст заметки' }),
        group: 'write',
      },
      {
        name: 'delete_deal',
        description: 'Удаляет сделку вместе с её историей',
        inputSchema: inputs({ deal: 'Номер сделки' }),
        group: 'destructive',
      },
    ],
  },
  'calendar.example': {
    signIn: 'open',
    tools: [
      {
        name: 'list_events',
        description: 'Показывает встречи за день',
        inputSchema: inputs({ date: 'День, ГГГГ-ММ-ДД' }),
        group: 'read',
      },
      {
        name: 'create_event',
        description: 'Создаёт встречу и рассылает приглашения',
        inputSchema: inputs({ title: 'Название', start: 'Начало', end: 'Конец' }),
        group: 'write',
      },
    ],
  },
};

export function outsideServiceAt(address: string): OutsideService | null {
  const { hostname } = new URL(address);
  return Object.hasOwn(SERVICES, hostname) ? SERVICES[hostname]! : null;
}

/** A login or a client's id may come with the key: one value that the service knows is enough. */
export function judgeCredentials(values: readonly string[]): 'ok' | 'limited_access' | 'key_rejected' {
  const verdicts = values.map((value) => (Object.hasOwn(KEYS, value) ? KEYS[value] : undefined));
  return verdicts.find((verdict) => verdict !== undefined) ?? 'key_rejected';
}
