/*
 * Drives the rendered composer in a real browser with typed keys and clicks, and checks the
 * field's text, the focus and what the lists show. Plain tests go through openComposer, which
 * gives fixed skills; those about switching a skill on go through openPresetChat, where a live
 * skill list is fed by the answers of the fake main process. That fake is shared by the module, so
 * each such test resets it before it builds the list. Expectations on elements are awaited because
 * the menus follow input and answers with a delay.
 */
import '../../theme.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { FakeAnswers } from '../../../bridge/fake-main-process.ts';
import type { SkillRow } from '../../../shared/skill-row.ts';
import { type ConnectorHelp, ConnectorHelpContext } from '../../connectors/connector-help.ts';
import { Toaster } from '../../kit/toaster.tsx';
import { createSkillList, type SkillList } from '../../skills/skill-list.ts';
import { useSelected } from '../../state/observable.ts';
import { main } from '../../testing/fake-bridge.ts';
import { createThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { ThreadRuntimeProvider } from '../../thread-runtime/use-thread.ts';
import { MessageComposer } from '../message-composer.tsx';

/**
 * Neither has a folder, so the menu keeps this order. The null description lets a test see the
 * text that stands in for a missing one.
 */
const SKILLS = [
  { name: 'report', description: 'Пишет отчёт' },
  { name: 'mail', description: null },
];

const field = page.getByRole('textbox', { name: 'Сообщение' });
const list = page.getByRole('listbox', { name: 'Навыки' });
const option = (name: string) => page.getByRole('option', { name });
const plus = page.getByRole('button', { name: 'Добавить к сообщению' });
const entry = (name: string) => page.getByRole('menuitem', { name });

/**
 * Props given by a test override the defaults, and the connector context is there only when help
 * is passed. The adapter yields no answer; the runtime is returned so that a test can see whether
 * anything was sent.
 */
async function openComposer(props: Partial<Parameters<typeof MessageComposer>[0]> = {}, help?: ConnectorHelp) {
  const runtime = createThreadRuntime({ adapter: { async *run() {} } });
  const composer = <MessageComposer skills={SKILLS} disabled={false} placeholder="" {...props} />;
  // The padding leaves room above the composer, where the slash menu opens.
  await render(
    <ThreadRuntimeProvider value={runtime}>
      <div style={{ paddingTop: 400, width: 600 }}>
        {help ? <ConnectorHelpContext value={help}>{composer}</ConnectorHelpContext> : composer}
      </div>
      <Toaster />
    </ThreadRuntimeProvider>,
  );
  // The tests type without clicking first, so the keys would be lost if the field had no focus
  // yet.
  await expect.element(field).toHaveFocus();
  return runtime;
}

test('a "/" at the beginning of a word offers the skills, and Enter mentions one in place of sending', async () => {
  const { thread } = await openComposer();
  // This "/" follows a letter, not whitespace or the start of the text, so it opens nothing.
  await userEvent.keyboard('а/');
  await expect.element(list).not.toBeInTheDocument();
  await userEvent.keyboard(' /');
  await expect.element(option('report')).toHaveAttribute('aria-selected', 'true');
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(page.getByText('Описание не задано.')).toBeVisible();
  await userEvent.keyboard('нет');
  await expect.element(list).not.toBeInTheDocument();
  // A query without matches hides the list but keeps the "/" in mind, so correcting the query
  // brings it back. «отч» is found in the description of report, not in its name.
  await userEvent.keyboard('{Backspace}{Backspace}{Backspace}отч');
  await expect.element(option('mail')).not.toBeInTheDocument();
  await userEvent.keyboard('{Enter}б');
  await expect.element(field).toHaveValue('а/ /report б');
  // The open menu takes Enter and stops the event, so the composer never gets to send.
  expect(thread.state.messages).toEqual([]);
  // The first undo takes back «б», the second the mention, which must therefore be a step of the
  // browser's own undo history.
  await userEvent.keyboard('{ControlOrMeta>}zz{/ControlOrMeta}');
  await expect.element(field).toHaveValue('а/ /отч');
});

test('the menu goes with Escape, a space or the focus, and leaves what is written', async () => {
  await openComposer();
  for (const leave of ['{Escape}', ' ']) {
    await userEvent.keyboard('/m');
    await expect.element(list).toBeVisible();
    await userEvent.keyboard(leave);
    await expect.element(list).not.toBeInTheDocument();
    // Moving the caret makes the menu look at the text again. With the "/" forgotten, coming back
    // to the end of "/m" must not reopen it.
    await userEvent.keyboard('{ArrowLeft}{ArrowRight} ');
    await expect.element(list).not.toBeInTheDocument();
  }
  // The first round leaves "/m" and one space; the second leaves "/m" and two, since there the
  // leaving key is itself a space.
  await expect.element(field).toHaveValue('/m /m  ');
  await userEvent.keyboard('/');
  await userEvent.click(option('mail'));
  await expect.element(field).toHaveValue('/m /m  /mail ');
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('/');
  await userEvent.click(plus);
  await expect.element(list).not.toBeInTheDocument();
});

const OFF: SkillRow = {
  ...{ id: 'r1', name: 'offer', description: null, folder: null, enabled: false, updatedAt: null, scope: null },
  ...{ author: null, ownId: null, mark: null },
};

/**
 * Names the skill that is off, so it is listed under the preset although the engine doesn't have
 * it. Being one constant, it keeps its identity between renders.
 */
const PRESET = { title: 'Договоры', icon: null, skills: [OFF.name] };

/**
 * Subscribes to the list, so that a change from off to pending to ready reaches the open menu
 * without a new render from the test.
 */
function PresetComposer({ skills }: { readonly skills: SkillList }) {
  const known = useSelected(skills, (state) => state);
  return (
    <MessageComposer
      skills={known.skills}
      skillShelf={known.shelf}
      skillsEnabling={known.enabling}
      onEnableSkill={skills.enable}
      preset={PRESET}
      disabled={false}
      placeholder=""
    />
  );
}

/** Opens the menu in a chat whose preset has a skill that is off, and presses twice on that. */
async function openPresetChat(answers: FakeAnswers) {
  // The engine has no skills and the shelf holds one that is off. The test's own answers are
  // spread last and win over these.
  main.reset({
    answers: {
      chatSkills: () => ({ ok: true, value: [] }),
      chatSkillPlacements: () => ({ ok: true, value: [OFF] }),
      chatSetSkillEnabled: () => ({ ok: true, value: [] }),
      ...answers,
    },
  });
  const skills = createSkillList();
  // What followChoices returns is run when the test ends, so this list doesn't go on following
  // into the next one.
  onTestFinished(skills.followChoices());
  await skills.refresh();
  await render(
    <ThreadRuntimeProvider value={createThreadRuntime({ adapter: { async *run() {} } })}>
      <div style={{ paddingTop: 400, width: 600 }}>
        <PresetComposer skills={skills} />
      </div>
      <Toaster />
    </ThreadRuntimeProvider>,
  );
  await userEvent.keyboard('/');
  await expect.element(option('offer')).toHaveTextContent('выключен · включить');
  // The first Enter asks for the switch. The second meets a pending entry, for which choosing does
  // nothing, unless a refusal has already turned it off again.
  await userEvent.keyboard('{Enter}{Enter}');
}

test('a skill is switched on once where it is missed, and can be mentioned as soon as the engine has it', async () => {
  await openPresetChat({
    chatApplySkills() {
      // The engine lists the skill only after the choices were applied, so the entry can't become
      // ready earlier.
      main.answers.chatSkills = () => ({ ok: true, value: [{ name: 'offer', description: null }] });
      return { ok: true, value: null };
    },
  });
  await expect.element(option('offer')).toHaveTextContent('включается…');
  // Has to be awaited before the next Enter, which would be ignored while the entry is pending.
  await expect.element(option('offer')).not.toHaveTextContent('включается…');
  expect(main.received('chatSetSkillEnabled')).toEqual([{ id: 'r1', enabled: true }]);
  await userEvent.keyboard('{Enter}');
  await expect.element(field).toHaveValue('/offer ');
});

// Each row holds a title, the answers that differ, the message told and the state the entry ends
// in. In the last row applying succeeds, but chatSkills still answers with an empty list.
test.each([
  [
    'a choice that is not taken can be made again',
    { chatSetSkillEnabled: () => ({ ok: false, reason: 'Диск полон.' }) },
    'Диск полон.',
    'выключен',
  ],
  [
    'one that reaches no engine now is kept',
    { chatApplySkills: () => ({ ok: false, reason: 'Нет связи' }) },
    'вступит в силу, когда связь восстановится',
    'включается…',
  ],
  [
    'a skill that the engine refuses is told of',
    { chatApplySkills: () => ({ ok: true, value: null }) },
    'Ассистент не смог его загрузить.',
    'выключен',
  ],
] satisfies [string, FakeAnswers, string, string][])('%s', async (_, answers, told, shown) => {
  await openPresetChat(answers);
  // The second press may have come after the refusal, and be refused as well.
  await expect.element(page.getByText(told).first()).toBeVisible();
  await expect.element(option('offer')).toHaveTextContent(shown);
});

test('the plus menu mentions a skill where the caret was, and goes back by Escape, level by level', async () => {
  await openComposer();
  await userEvent.keyboard('а б{ArrowLeft}');
  await userEvent.click(plus);
  await expect.element(entry('Навык')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  // Unlike the slash menu, this list takes the focus itself, so Escape has a level to return to.
  await expect.element(list).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(entry('Навык')).toHaveFocus();
  await userEvent.keyboard('{Enter}{ArrowDown}{Tab}в');
  // The caret stood at 2, before «б». The mention and its space go in there, and typing continues
  // after them.
  await expect.element(field).toHaveValue('а /mail вб');
  await userEvent.click(plus);
  await userEvent.keyboard('{Escape}г');
  await expect.element(field).toHaveValue('а /mail вгб');
});

test('the plus menu tells which connectors of the preset do not work, and connects them', async () => {
  const row = (id: string, action: string | null) => ({ id, name: id, label: action ? 'Не подключён' : '', action });
  // Left without a type annotation so that the mocks keep their mock property, which is read
  // below. One of the two rows has an action and counts as not working.
  const help = {
    views: [{}] as unknown as ConnectorHelp['views'],
    open: vi.fn(),
    connect: vi.fn(),
    preset: { title: 'Встречи', rows: [row('crm', null), row('mail', 'Подключить')] },
  };
  await openComposer({ skills: [] }, help);
  await userEvent.click(page.getByRole('button', { name: 'Не работают коннекторы: 1' }));
  await expect.element(entry('Коннекторы')).toHaveTextContent('1 из 2');
  await userEvent.keyboard('{Enter}');
  await expect.element(entry('Назад')).toHaveFocus();
  await userEvent.click(entry('Подключить mail'));
  expect(help.connect).toHaveBeenCalledExactlyOnceWith('mail', expect.any(Function));
  await userEvent.click(entry('Все коннекторы в настройках'));
  expect(help.open).toHaveBeenCalledExactlyOnceWith(null);
  await expect.element(field).toHaveFocus();
  // The reason stands in the settings.
  help.connect.mock.lastCall?.[1]();
  // The callback handed to connect opens the settings at that connector, whereas the menu entry
  // opened them with null.
  expect(help.open).toHaveBeenLastCalledWith('mail');
});

test('there is no plus menu where nothing can be added', async () => {
  // No skills and no connector help: either one alone brings the button up in the tests above.
  await openComposer({ skills: [] });
  await expect.element(plus).not.toBeInTheDocument();
});
