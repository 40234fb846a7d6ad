/*
 * Runs the administration operations one after another against a test server, as its owner, and
 * compares the answers with the fields the screens read. Each row builds its request from answers
 * already stored, so the table is one long scenario: a user and a group are created, used by
 * connectors, models and skills, and the group is removed at the end. Typing the table by
 * `AdminOperation` makes a missing row a type error. Moving a row can break later ones, both
 * through the ids they look up and through the state they expect.
 */
import { zipSync } from 'fflate';
import { expect, test } from 'vitest';
import type { AnyJson } from '../../../../stand-ins/box/open-test-box.ts';
import { dataPolicyViewSchema, exportEventListViewSchema } from '../../../contract/data-policy.ts';
import type { AdminOperation } from '../../../shared/admin-operations.ts';
import type { AdminRequest } from '../../../shared/server-requests.ts';
import { administer, startTestBox } from '../test-box.ts';

/**
 * Stands for values that the rows don't pin down, such as ids and times; only the type is
 * compared.
 */
const text = expect.any(String);
const count = expect.any(Number);
const BOX = { kind: 'box' };
const PASSWORD = 'временный пароль';
const CONNECTOR = { name: 'Люди', slug: 'people', transport: 'http', config: { url: 'https://directory.example/mcp' } };
/**
 * The field id 'key' is also the name under which `connectorPersonalCheck` sends its value.
 */
const ACCESS = { fields: [{ id: 'key', label: 'Ключ', secret: true, hint: '', destination: { kind: 'bearer' } }] };
const MODEL = { providerId: 'practice', providerModelId: 'fast', name: 'Быстрая' };
const PRESET = {
  title: 'Письма',
  icon: 'mail',
  hero: { title: 'Кому пишем?', subtitle: 'Письмо за минуту' },
  groups: [{ icon: 'folder', title: 'Ответы', prompts: [{ title: 'Ответить', message: 'Ответь на письмо' }] }],
};
/**
 * The name and description in the front matter are what `skillsList` expects to read back.
 */
const skillMd = (name: string) => `---\nname: ${name}\ndescription: Пишет письма\n---\nПиши коротко.\n`;

/** What the screens read of the records that several operations answer with. */
const MEMBER = { userId: text, email: text, name: text, grantedBy: text, grantedByLabel: text, grantedAt: text };
/**
 * The grants in this table are made to a user and never to a group, hence the null.
 */
const GRANT = { id: text, subjectUserId: text, subjectGroupId: null };
/**
 * The settings sent come back unchanged, but of the secret only its presence is expected, with no
 * hint.
 */
const SAVED_CONNECTOR = {
  id: text,
  ...CONNECTOR,
  description: null,
  authMode: 'shared',
  secret: { present: true, hint: null },
  oauth: null,
  personalAccess: null,
  probe: { status: 'ok', error: null, checkedAt: text },
  enabled: true,
};
const SAVED_PRESET = { id: text, document: PRESET, enabled: true };

/**
 * A row is a function because its ids exist only once earlier operations have answered. Looking up
 * one that hasn't run gives undefined, and reading a field of that throws.
 */
type Row = (answered: (operation: AdminOperation) => AnyJson) => readonly [
  request: Omit<AdminRequest, 'operation'>,
  /** Without one, the screens read only that it is a success. */
  answer?: object,
];

/** In an order in which each finds what it needs. */
const OPERATIONS: Record<AdminOperation, Row> = {
  userCreate: () => [{ body: { email: 'new@orvanta.test', name: 'Новый', password: PASSWORD } }],
  usersList: () => {
    const user = { id: text, email: text, name: text, role: text, banned: false, createdAt: text };
    // Arrays must match in length, so there have to be exactly four users: three besides the one
    // from `userCreate`. The last must be a member, which means this has to run before
    // `userSetRole`.
    return [{}, { users: [user, user, user, { ...user, role: 'member' }], total: 4 }];
  },
  userSetRole: (of) => [{ body: { userId: of('userCreate').user.id, role: 'admin' } }],
  userSetPassword: (of) => [{ body: { userId: of('userCreate').user.id, newPassword: PASSWORD } }],
  userBan: (of) => [{ body: { userId: of('userCreate').user.id } }],
  // Undoes the ban above; `userAccess` later expects `banned: false`.
  userUnban: (of) => [{ body: { userId: of('userCreate').user.id } }],

  groupCreate: () => [{ body: { name: 'Право' } }],
  groupUpdate: (of) => [{ params: { id: of('groupCreate').id }, body: { name: 'Юристы' } }],
  groupMemberSet: (of) => [
    { params: { id: of('groupCreate').id }, body: { userId: of('userCreate').user.id, level: 'manager' } },
    { members: [{ ...MEMBER, level: 'manager' }] },
  ],
  groupMembers: (of) => [{ params: { id: of('groupCreate').id } }, { members: [MEMBER] }],
  // The name comes from `groupUpdate` and the count of 1 from `groupMemberSet`, so the user who
  // created the group isn't counted.
  groupsList: () => [{}, { groups: [{ id: text, name: 'Юристы', members: 1 }] }],

  dataPolicyGet: () => [{}, expect.schemaMatching(dataPolicyViewSchema)],
  dataPolicyUpdate: () => [{ body: { trashDays: 14 } }, expect.schemaMatching(dataPolicyViewSchema)],
  exportEventsList: () => [{ query: { limit: '50' } }, expect.schemaMatching(exportEventListViewSchema)],

  connectorCreate: (of) => [
    { body: { ...CONNECTOR, secret: 'demo-key', scope: { kind: 'group', groupId: of('groupCreate').id } } },
    SAVED_CONNECTOR,
  ],
  connectorGrantCreate: (of) => [
    { params: { id: of('connectorCreate').id }, body: { subjectUserId: of('userCreate').user.id } },
  ],
  connectorGrants: (of) => [{ params: { id: of('connectorCreate').id } }, { grants: [GRANT] }],
  // The grant's id is taken from the list, not from the answer to its creation. With the grant
  // gone and the connector moved to the whole server, `userAccess` finds a single source for it.
  connectorGrantDelete: (of) => [
    { params: { id: of('connectorCreate').id, grantId: of('connectorGrants').grants[0].id } },
  ],
  connectorMove: (of) => [{ params: { id: of('connectorCreate').id }, body: { scope: BOX } }],
  connectorUpdate: (of) => [{ params: { id: of('connectorCreate').id }, body: { enabled: true } }, SAVED_CONNECTOR],
  connectorProbe: (of) => [{ params: { id: of('connectorCreate').id } }, SAVED_CONNECTOR],
  connectorsList: () => [{}, { connectors: [{ ...SAVED_CONNECTOR, scope: BOX }] }],
  connectorImpact: (of) => [
    { params: { id: of('connectorCreate').id }, body: { authMode: 'per_user', personalAccess: ACCESS } },
    { affected: 0 },
  ],
  // Needs no saved connector: address, field description and value all travel in the body. It
  // finds two tools, as many as `connectorTools` lists.
  connectorPersonalCheck: () => [
    { body: { transport: 'http', config: CONNECTOR.config, personalAccess: ACCESS, values: { key: 'demo-key' } } },
    { result: 'ok', tools: 2 },
  ],
  connectorTools: (of) => {
    const state = { approved: false, decidedAt: null, missingSince: null, alwaysAsk: false, groupConfirmed: false };
    const tool = { id: text, name: text, description: text, contentHash: text, group: 'read', ...state };
    // Nothing is approved yet, so the worst case is 0 and the limit, whatever its number, isn't
    // exceeded. After `connectorToolPatch` this would no longer hold.
    return [
      { params: { id: of('connectorCreate').id } },
      { tools: [tool, tool], approvedWorstCase: 0, approvedLimit: count, overLimit: false },
    ];
  },
  connectorToolPatch: (of) => {
    // Approval sends back the hash that was listed with the tool, so the row must use a fresh
    // listing and not a made-up value.
    const [{ id: toolId, contentHash }] = of('connectorTools').tools;
    return [{ params: { id: of('connectorCreate').id, toolId }, body: { approved: true, contentHash } }];
  },
  connectorToolsConfirmGroups: (of) => [{ params: { id: of('connectorCreate').id } }],
  connectorToolDecisionPut: (of) => {
    const { id } = of('connectorCreate');
    // A decision names the tool by its name, while the approval above uses its id.
    const choice = { tool: of('connectorTools').tools[0].name, decision: 'ask' };
    return [{ params: { id }, body: choice }, { decisions: [{ connectorId: id, ...choice }] }];
  },

  providersList: () => [{}, { providers: [{ id: 'practice', name: text }] }],
  modelCreate: (of) => [
    { body: { ...MODEL, description: null, scope: { kind: 'group', groupId: of('groupCreate').id } } },
  ],
  modelGrantCreate: (of) => [
    { params: { id: of('modelCreate').id }, body: { subjectUserId: of('userCreate').user.id } },
  ],
  modelGrants: (of) => [{ params: { id: of('modelCreate').id } }, { grants: [GRANT] }],
  modelGrantDelete: (of) => [{ params: { id: of('modelCreate').id, grantId: of('modelGrants').grants[0].id } }],
  modelMove: (of) => [{ params: { id: of('modelCreate').id }, body: { scope: BOX } }],
  // These two limits are what `modelsList` expects next, the null included.
  modelUpdate: (of) => [{ params: { id: of('modelCreate').id }, body: { contextWindow: 8192, maxOutputTokens: null } }],
  modelsList: () => {
    const model = {
      id: text,
      name: text,
      description: null,
      enabled: true,
      scope: BOX,
      kind: 'chat',
      isDefault: false,
    };
    const limits = { contextWindow: 8192, maxOutputTokens: null };
    // Exactly two models in this order: 'practice', which no row creates, then the one from
    // `modelCreate` with its new scope and limits.
    return [{}, { models: [{ id: 'practice' }, { ...model, ...MODEL, ...limits }] }];
  },
  // Leaves one model, which is why `userAccess` lists a single one.
  modelDelete: (of) => [{ params: { id: of('modelCreate').id } }],

  skillUpload: (of) => [
    { body: { skillMd: skillMd('letter'), references: [], scope: { kind: 'group', groupId: of('groupCreate').id } } },
    { id: text },
  ],
  skillGrantCreate: (of) => [
    { params: { id: of('skillUpload').id }, body: { subjectUserId: of('userCreate').user.id } },
  ],
  skillGrants: (of) => [{ params: { id: of('skillUpload').id } }, { grants: [GRANT] }],
  // Has to stand between granting the skill and withdrawing the grant. The skill is then reached
  // in two ways, through the group it was uploaded to and through the user's own grant, in that
  // order. The connector already belongs to the whole server, and the role 'admin' comes from
  // `userSetRole`.
  userAccess: (of) => {
    const groupId = of('groupCreate').id;
    const grant = { kind: 'grant', grantId: text, via: 'user', grantedBy: text, grantedByLabel: text, grantedAt: text };
    return [
      { params: { userId: of('userCreate').user.id } },
      {
        user: { id: text, email: text, name: 'Новый', role: 'admin', banned: false },
        groups: [{ id: groupId, name: 'Юристы', level: 'manager' }],
        skills: [{ id: text, name: 'letter', shadowed: false, sources: [{ kind: 'group', groupId }, grant] }],
        models: [{ id: text, name: text, kind: 'chat', sources: [BOX] }],
        prompts: [],
        connectors: [{ id: text, name: 'Люди', sources: [BOX] }],
      },
    ];
  },
  skillGrantDelete: (of) => [{ params: { id: of('skillUpload').id, grantId: of('skillGrants').grants[0].id } }],
  skillMove: (of) => [{ params: { id: of('skillUpload').id }, body: { scope: BOX } }],
  skillUpdate: (of) => [{ params: { id: of('skillUpload').id }, body: { enabled: false } }],
  skillsList: () => {
    const skill = { id: text, name: 'letter', description: 'Пишет письма', folderId: null };
    // Shows the outcome of the two rows before it: the move gave the scope, the update switched
    // the skill off.
    return [{}, { skills: [{ ...skill, enabled: false, scope: BOX }] }];
  },
  skillDelete: (of) => [{ params: { id: of('skillUpload').id } }],

  skillFolderCreate: (of) => [
    { body: { name: 'Письма', scope: { kind: 'group', groupId: of('groupCreate').id } } },
    { id: text, name: 'Письма' },
  ],
  skillFolderUpdate: (of) => [{ params: { id: of('skillFolderCreate').id }, body: { name: 'Переписка' } }],
  // No row puts a skill into this folder, so moving it would touch 0 skills and 0 grants.
  skillFolderMoveRadius: (of) => [{ params: { id: of('skillFolderCreate').id } }, { skills: 0, grants: 0 }],
  skillFolderMove: (of) => [{ params: { id: of('skillFolderCreate').id }, body: { scope: BOX } }],
  // Must come before `skillFoldersList`, which expects one folder only.
  skillFolderDelete: (of) => [{ params: { id: of('skillFolderCreate').id } }],
  // Sends the bytes of an archive, so the area and the folder go in the query. The folder named
  // here is the one `skillFoldersList` finds.
  skillArchiveUpload: () => [
    { bytes: zipSync({ 'SKILL.md': Buffer.from(skillMd('report')) }), query: { area: 'box', folder: 'Отчёты' } },
  ],
  skillFoldersList: () => [{}, { folders: [{ id: text, name: 'Отчёты', scope: BOX }] }],
  // Takes the folder's id from the list, since the upload's answer isn't described above.
  skillFolderDeleteWithSkills: (of) => [{ params: { id: of('skillFoldersList').folders[0].id } }],

  // A new preset starts disabled; the update below enables it, and the list and the ordering then
  // expect it enabled.
  presetCreate: () => [{ body: { document: PRESET } }, { ...SAVED_PRESET, enabled: false, warnings: [] }],
  presetUpdate: (of) => [{ params: { id: of('presetCreate').id }, body: { enabled: true } }, SAVED_PRESET],
  presetsList: () => [{}, { presets: [SAVED_PRESET] }],
  presetsOrder: (of) => [{ body: { ids: [of('presetCreate').id] } }, { presets: [SAVED_PRESET] }],
  presetDelete: (of) => [{ params: { id: of('presetCreate').id } }],

  // The user was the only member, so the list comes back empty.
  groupMemberRemove: (of) => [
    { params: { id: of('groupCreate').id, userId: of('userCreate').user.id } },
    { members: [] },
  ],
  // Stays last, because earlier rows use the group as a scope and for its membership.
  groupDelete: (of) => [{ params: { id: of('groupCreate').id } }],
};

test('the server answers every operation with what the administration screens read', async () => {
  const owner = await (await startTestBox()).signIn('owner');
  const answers = new Map<string, unknown>();
  // Entries come in the order in which the table is written, and each is awaited before the next
  // begins.
  for (const [operation, row] of Object.entries(OPERATIONS)) {
    const [request, expected] = row((earlier) => answers.get(earlier));
    const answer = await administer(owner, { operation, ...request });
    // The operation stands on both sides so that a failure shows which row it was. Extra fields in
    // the answer are ignored, and a row with no expected answer compares the operation alone.
    expect({ operation, answer }).toMatchObject({ operation, ...(expected && { answer: expected }) });
    // Stores the real answer, not the expected one, since later rows need its ids and hashes.
    answers.set(operation, answer);
  }
});
