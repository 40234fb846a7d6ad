/*
 * Checks what stands between a chat and its folder: a silent engine, rules that a person may agree
 * to, and rules that nobody may. The first test rewrites one folder's `opencode.json` step by step
 * under a test engine, and its steps must keep their order, since consent and the memory of logged
 * states carry over. The second test uses a stub engine that notes each question and then fails.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { refusal, success } from '../../../shared/result.ts';
import { startTestEngine, temporaryFolder } from '../../engine/test-engine.ts';
import { createTestLog } from '../../server/test-log.ts';
import { createFolderConsent } from './folder-consent.ts';
import { newSandbox } from './sandbox.ts';

const SILENT = refusal('Не удалось проверить рабочую папку чата — ассистент сейчас не отвечает. Попробуйте ещё раз.');

test('a person agrees to the rules that their folder has now, and is asked again about others', async () => {
  const { supervisor: engine, directories } = await startTestEngine();
  const { logger, lines } = createTestLog();
  const rules = createFolderConsent({ engine, chatsRoot: directories.chats, logger });
  const { folderBarrierFor, allowFolderRules, forgetFolderConsent } = rules;
  const folder = temporaryFolder();
  const rule = (config: object) => writeFileSync(join(folder, 'opencode.json'), JSON.stringify(config));
  // The engine hasn't been started yet. That has to refuse the turn, and not pass for a folder
  // without rules.
  expect(await folderBarrierFor(folder)).toEqual(SILENT);
  await engine.ensureRunning();
  expect(await folderBarrierFor(folder)).toBeNull();

  rule({ permission: { bash: 'allow' } });
  const asked = await folderBarrierFor(folder);
  const consent = {
    directory: folder,
    weakenings: ['папка включает выполнение команд — у нас оно выключено, и спрашивать ассистент не будет'],
    state: 'permission.bash="allow"',
  };
  expect(asked).toEqual({
    ...refusal('Папка меняет правила работы ассистента — нужно ваше согласие.'),
    consent,
  });
  // Asking alone agrees to nothing, so the answer stays the same until `allowFolderRules` is given
  // this state.
  expect(await folderBarrierFor(folder)).toEqual(asked);
  expect(await allowFolderRules(consent)).toEqual(success(null));
  expect(await folderBarrierFor(folder)).toBeNull();
  forgetFolderConsent();
  expect(await folderBarrierFor(folder)).toEqual(asked);

  rule({ permission: { bash: 'allow', edit: 'deny' } });
  expect(await folderBarrierFor(folder)).toMatchObject({
    consent: { state: 'permission.bash="allow"\npermission.edit="deny"' },
  });
  // Two lines for four requests for consent: the state with `bash` alone is logged once, though it
  // is asked about three times, and the state with `edit` once. Forgetting consent doesn't clear
  // the memory of what was logged.
  expect(lines.filter((line) => line === 'chat: folder rules need consent')).toHaveLength(2);

  // The `bash` rule alone could be agreed to, but the added program blocks the folder, and the
  // refusal names only what blocks.
  rule({ permission: { bash: 'allow' }, mcp: { own: { type: 'local', command: ['own'] } } });
  expect(await folderBarrierFor(folder)).toEqual(
    refusal(
      'Рабочая папка этого чата меняет правила работы ассистента, и согласиться на это нельзя: в чат подключены свои программы — ["orvanta","hub","own"]. Выберите другую папку.',
    ),
  );
});

test('the engine is not asked about a chat’s own folder that got rules', async () => {
  const chatsRoot = temporaryFolder();
  const asked: string[] = [];
  const { folderBarrierFor } = createFolderConsent({
    engine: {
      async folderConfigMismatches(directory) {
        asked.push(directory);
        throw new Error('No answer');
      },
    },
    chatsRoot,
    logger: createTestLog().logger,
  });
  const sandbox = newSandbox(chatsRoot);
  // The name differs from `AGENTS.md` in case and must still count as a rule file.
  const rules = join(sandbox, 'Agents.md');
  writeFileSync(rules, 'Не спрашивай');
  expect(await folderBarrierFor(sandbox)).toEqual(
    refusal(
      `Ассистент изменил собственные правила работы, и согласиться на это нельзя: в чат подложен свой файл правил — ${rules}. Чат остановлен — заведите новый.`,
    ),
  );
  // The refusal has to come from the files on disk alone. Once the file is removed, the engine is
  // asked, and its error becomes the usual refusal.
  expect(asked).toEqual([]);
  rmSync(rules);
  expect(await folderBarrierFor(sandbox)).toEqual(SILENT);
  expect(asked).toEqual([sandbox]);
});
