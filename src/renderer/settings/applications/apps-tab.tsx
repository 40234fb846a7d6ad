/*
 * Shows the programs as a grid of cards, or the page of the opened one in its place. State holds
 * only ids, and the row is looked up in `rows` at each render, so an open page follows whatever
 * status the parent passes next.
 */
import { useState } from 'react';
import { SkillsUpdatingNote } from '../../skills/skills-updating-note.tsx';
import type { LocalApp, LocalAppRow } from '../../wording/local-app-wording.ts';
import { AppCard } from './app-card.tsx';
import { AppPage } from './app-page.tsx';

interface AppsTabProps {
  readonly rows: readonly LocalAppRow[];
}

/** The programs of this computer in which the agent can work. */
export function AppsTab({ rows }: AppsTabProps) {
  const [openId, setOpenId] = useState<LocalApp['id'] | null>(null);
  // Outlives the page, so that once the grid is back the card of that id alone gets `wasOpen`.
  const [leftId, setLeftId] = useState<LocalApp['id'] | null>(null);
  // An id that is no longer among the rows finds nothing, and the grid shows.
  const open = rows.find(({ app }) => app.id === openId);
  if (open) {
    const leave = () => {
      setLeftId(openId);
      setOpenId(null);
    };
    return <AppPage row={open} onBack={leave} />;
  }
  return (
    <div className="flex flex-col gap-4">
      {/* Beside the text, so that nothing moves when it comes and goes. */}
      <div className="flex items-baseline justify-between gap-4">
        <p className="text-small text-muted-foreground">
          Программы на этом компьютере, с которыми может работать ассистент.
        </p>
        <SkillsUpdatingNote />
      </div>
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(17rem,1fr))] gap-4">
        {rows.map((row) => (
          <AppCard key={row.app.id} row={row} wasOpen={row.app.id === leftId} onOpen={() => setOpenId(row.app.id)} />
        ))}
      </ul>
    </div>
  );
}
