/*
 * Shows what one person can use, section by section, with the reasons beside each record.
 * `UserAccessPanel` loads and reads the answer, and `AccessView` is drawn only once there is one.
 * The view filters the sections by a shared search and turns sources into text, since it has the
 * departments and people at hand. `Row` receives finished strings and needs to know nothing about
 * either.
 */
import { useState } from 'react';
import { SearchField } from '../../kit/search-field.tsx';
import { AdminBadge } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { personName, type UserRecord } from '../../organisation/catalogue-records.ts';
import { useAdminList } from '../../organisation/use-admin-list.ts';
import { LEVEL_LABEL } from '../departments/group-members.ts';
import { specialKind } from '../models/model-kind.ts';
import { roleLabel } from './role-label.ts';
import { type AccessRecord, matching, readAccess, SECTIONS, sourceLabel, type UserAccess } from './user-access.ts';

/**
 * The id picks whose accesses are asked for; the list serves only to put names to those who
 * granted them.
 */
interface UserAccessPanelProps {
  readonly userId: string;
  /** Names whoever has given an access. */
  readonly users: readonly UserRecord[];
}

/** What somebody can use, and why. */
export function UserAccessPanel({ userId, users }: UserAccessPanelProps) {
  // Neither a value nor a failure means that the answer is still awaited, and only then is the
  // waiting text shown. `readAccess` gives null for a body without a user, and `unreadable` is the
  // text for an answer that can't be read.
  const { value: access, failure } = useAdminList('userAccess', readAccess, {
    params: { userId },
    unreadable: 'Сервер ответил не тем, что окно умеет читать',
  });
  return (
    <div aria-live="polite" className="flex flex-col gap-4 text-small">
      <AdminNotice message={failure} />
      {!access && failure === null && <p className="text-muted-foreground">Считаем доступы…</p>}
      {access && <AccessView access={access} users={users} />}
    </div>
  );
}

/**
 * A component of its own, so the search is created with the loaded answer and `access` is never
 * null in here.
 */
function AccessView({ access, users }: { readonly access: UserAccess; readonly users: readonly UserRecord[] }) {
  // One text for all the sections: a search for a name shows at once in which of them it occurs.
  const [search, setSearch] = useState('');
  const { user, groups } = access;
  // Joining no departments gives an empty string, which is why `||` supplies the text for it.
  // Somebody blocked, with no role and no department, reads «без роли · не состоит ни в одном
  // отделе · заблокирован: войти не может».
  const facts = [
    user.role === null ? 'без роли' : `роль: ${roleLabel(user.role)}`,
    groups.map(({ name, level }) => `${name} (${LEVEL_LABEL[level]})`).join(', ') || 'не состоит ни в одном отделе',
    ...(user.banned ? ['заблокирован: войти не может'] : []),
  ];
  return (
    <>
      <p>
        <strong className="font-medium">{personName(user)}</strong> · {facts.join(' · ')}
      </p>
      <div className="flex">
        <SearchField
          label="Поиск по доступам"
          placeholder="Найти запись по имени"
          value={search}
          onChange={setSearch}
        />
      </div>
      {SECTIONS.map(([section, title]) => {
        // Kept beside the filtered list, so the heading can tell both sizes: 3 matches among 8
        // read «3 из 8», while 8 of 8 read just «8».
        const all = access[section];
        // A blank search matches everything, so an empty result then means that nothing is
        // available at all. With a text in the field it means that nothing was found, and the
        // message differs accordingly.
        const shown = matching(all, search);
        return (
          <section key={section} aria-label={title} className="flex flex-col gap-1">
            <h4 className="font-medium">
              {title} · {shown.length}
              {shown.length < all.length && ` из ${all.length}`}
            </h4>
            {shown.length === 0 && (
              <p className="text-muted-foreground">{search.trim() ? 'Ничего не нашлось' : 'Ничего не доступно'}</p>
            )}
            <ul>
              {shown.map((record) => (
                <Row
                  key={record.id}
                  record={record}
                  sources={record.sources.map((source) => sourceLabel(source, groups, users))}
                />
              ))}
            </ul>
          </section>
        );
      })}
    </>
  );
}

/**
 * Different sources can read the same, such as two that weren't recognised. The `Set` shows such a
 * text once, which also keeps the texts unique as keys.
 */
function Row({ record, sources }: { readonly record: AccessRecord; readonly sources: readonly string[] }) {
  // A shadowed or blocked record is still listed; the badges tell why having access may not be
  // enough to use it.
  const { name, kind, shadowed, blocked } = record;
  // The kind appears only when `specialKind` has a word for it.
  const special = specialKind(kind);
  return (
    <li className="flex items-baseline justify-between gap-4 border-b border-border py-1.5 last:border-b-0">
      <span className="flex min-w-0 items-baseline gap-2">
        <span title={name} className="truncate">
          {name}
        </span>
        {special && <span className="text-caption text-muted-foreground">{special}</span>}
      </span>
      <span className="flex max-w-3/5 flex-wrap justify-end gap-x-3 gap-y-1 text-right text-muted-foreground">
        {shadowed && <AdminBadge>перекрыт</AdminBadge>}
        {blocked && <AdminBadge tone="warn">провайдер выключен</AdminBadge>}
        {[...new Set(sources)].map((source) => (
          <span key={source}>{source}</span>
        ))}
      </span>
    </li>
  );
}
