/*
 * Draws one skill of the catalogue as a row with its place, its folder, its switch and, when
 * opened, who has access. Everything it shows comes from `administration`, and each change goes
 * back through `run` of the same object; the row holds no state of its own. Changing the folder
 * and switching on or off are sent at once. Moving to another scope and deleting first go through
 * `ask`, which gets the texts together with the `step` to take on consent.
 */
import { OptionPicker } from '../../kit/option-picker.tsx';
import { AdminAction, AdminBadge } from '../../kit/settings/admin-list.tsx';
import { PanelRow } from '../../kit/settings/panel-row.tsx';
import { Switch } from '../../kit/switch.tsx';
import { audienceLabel, audienceOf } from '../../organisation/audience.ts';
import type { CatalogRecord } from '../../organisation/catalogue-records.ts';
import { grantsNote } from '../../organisation/grants.ts';
import { RecordAccess } from '../../organisation/record-access.tsx';
import { scopeOptionOf, scopeRefOf } from '../../organisation/record-scope.ts';
import type { SkillAdministration } from './use-skill-administration.ts';

/**
 * Stands in the folder picker for a skill whose `folderId` is null.
 */
const ROOT = '';

interface CatalogueSkillProps {
  readonly skill: CatalogRecord;
  readonly administration: SkillAdministration;
  readonly selfId: string | null;
  /** Whether it shows who has access. */
  readonly isOpen: boolean;
  readonly onOpen: (isOpen: boolean) => void;
}

export function CatalogueSkill({ skill, administration, selfId, isOpen, onOpen }: CatalogueSkillProps) {
  const { id, name, description, enabled, scope, folderId } = skill;
  const { folders, departments, changes, grantsOf, ask, scopeName, optionsFor, knowsMembers } = administration;
  const { busy, run } = changes;
  const load = grantsOf(id);
  // Empty as well while the grants aren't there, so an empty list alone doesn't prove that nobody
  // was granted access; `isKnown` makes that distinction.
  const granted = load.state === 'ready' ? load.list : [];
  // A department's audience depends on its number of members and on the grants. Until both are
  // known the audience stays null, and the row shows no «никому» that might prove wrong. Other
  // scopes don't wait for either.
  const isKnown = scope.kind !== 'group' || (knowsMembers && load.state === 'ready');
  const audience = isKnown ? audienceOf({ enabled, scope, grants: granted }, departments) : null;
  // With no `selfId`, every personal skill counts as somebody else's. The scope picker is then
  // off, and the question before deletion says whose record is lost.
  const isForeign = scope.kind === 'personal' && scope.ownerUserId !== selfId;
  const params = { id };

  // Picking an option sends nothing yet: the picker keeps showing the current scope, as its value
  // comes from the skill, until the move has been confirmed and the record has changed.
  const askMove = (option: string) => {
    // Options are plain text, while the request needs a scope, so the option is turned back into
    // one here. The label for the question is looked up among the same options that the picker
    // offers.
    const target = scopeRefOf(option);
    const to = optionsFor(skill).find(({ value }) => value === option)?.label;
    ask({
      title: `Перенести «${name}»?`,
      body: `Навык переедет: ${scopeName(scope)} → ${to}. Кто видел его раньше и не попадает в новое место — перестанет видеть сразу; кто попадает в новое — начнёт видеть.${grantsNote(scope, load)}`,
      confirmLabel: 'Перенести',
      step: () => run('skillMove', { params, body: { scope: target } }),
    });
  };
  // The text depends on the grants at hand: with 2 of them it names the number, with none it says
  // what becomes of the skill itself.
  const askDelete = () =>
    ask({
      title: `Удалить навык «${name}»?`,
      body: `${isForeign ? 'Это личная запись сотрудника — она пропадёт у него насовсем. ' : ''}${
        granted.length === 0
          ? 'Навык пропадёт из каталога и перестанет приезжать в приложения сотрудников.'
          : `Вместе с ним пропадут выданные доступы: ${granted.length}.`
      }`,
      confirmLabel: 'Удалить',
      destructive: true,
      step() {
        // Closes the access panel before the request goes out, so the parent isn't left holding
        // the id of a deleted skill as the open one.
        onOpen(false);
        void run('skillDelete', { params });
      },
    });

  return (
    <PanelRow
      about={name}
      busy={busy}
      isOpen={isOpen}
      onOpen={onOpen}
      opener={['Доступ', 'Скрыть доступ']}
      title={name}
      subtitle={[scopeName(scope), description ?? (audience && audienceLabel(audience))].filter(Boolean).join(' · ')}
      badge={audience?.kind === 'nobody' && <AdminBadge tone="warn">никому</AdminBadge>}
      actions={(opener) => (
        <>
          <OptionPicker
            quiet
            label={`Чей навык ${name}`}
            options={optionsFor(skill)}
            value={scopeOptionOf(scope)}
            disabled={busy || isForeign}
            {...(isForeign && { title: 'Личную запись переносит её владелец' })}
            onPick={askMove}
            className="w-44"
          />
          <OptionPicker
            quiet
            label={`Папка навыка ${name}`}
            options={[
              { value: ROOT, label: 'В корне' },
              ...(folders.value ?? []).map((folder) => ({
                ...{ value: folder.id, label: folder.name, hint: scopeName(folder.scope) },
              })),
            ]}
            value={folderId ?? ROOT}
            disabled={busy}
            onPick={(picked) => run('skillUpdate', { params, body: { folderId: picked || null } })}
            className="w-32"
          />
          <Switch
            aria-label={`Навык ${name} включён`}
            checked={enabled}
            disabled={busy}
            onCheckedChange={(checked) => run('skillUpdate', { params, body: { enabled: checked } })}
            className="mx-1.5"
          />
          {/* As wide as its longer label: nothing moves when it opens. */}
          <span className="flex w-28 justify-end">{opener}</span>
          <AdminAction label="Удалить" about={name} tone="warn" disabled={busy} onClick={askDelete} />
        </>
      )}
    >
      {scope.kind === 'personal' ? (
        <p className="text-small text-muted-foreground">
          Личный навык не выдаётся — чтобы поделиться, его переносят в отдел.
        </p>
      ) : (
        <RecordAccess
          kind="skill"
          record={skill}
          grants={load}
          users={administration.people}
          groups={departments}
          changes={changes}
        />
      )}
    </PanelRow>
  );
}
