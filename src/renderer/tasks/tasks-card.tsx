/*
 * Lists one chat's tasks in a card and sends their commands. The list comes from the query cache,
 * so a command or a pushed change shows up here through a reread, and nothing in the card edits
 * it. Busy is kept for each task, while one failure line serves the whole card.
 */
import type { TaskView } from '../../shared/task-board.ts';
import { Card } from '../kit/folding-card.tsx';
import { TaskActions } from './task-actions.tsx';
import { useChatTasks, useTaskCommands } from './task-queries.ts';

/** What the agent does in this chat by itself, later or again and again. */
export function TasksCard({ chatId }: { readonly chatId: string | null }) {
  const tasks = useChatTasks(chatId);
  const { isBusy, failed, run } = useTaskCommands();
  // Stands after the hooks, which React needs in the same order at each render. A failure line
  // goes too once the last task is gone.
  if (chatId === null || tasks.length === 0) return null;
  return (
    <Card title="Задачи" count={tasks.length}>
      <ul aria-label="Задачи" className="flex flex-col gap-3">
        {tasks.map((task) => (
          <li key={task.id}>
            <p title={task.title} className="truncate">
              {task.title}
            </p>
            <p className="text-muted-foreground">
              {task.schedule} · {task.statusLabel}
            </p>
            <RunTimes task={task} />
            <div className="mt-1.5 flex flex-wrap gap-2">
              <TaskActions
                task={task}
                busy={isBusy(task.id)}
                onCommand={(command) => run({ sessionID: chatId, id: task.id, command })}
              />
            </div>
          </li>
        ))}
      </ul>
      {failed && (
        <p role="alert" className="mt-2 text-destructive">
          Не получилось. Попробуйте ещё раз.
        </p>
      )}
    </Card>
  );
}

function RunTimes({ task: { next, last, status, expires } }: { readonly task: TaskView }) {
  // The last run is told only when no next one is planned, and the expiry only while the task is
  // active. What is null or empty drops out, so no stray separator is left.
  const times = [next === null ? last : nextRun(next), status === 'active' ? expires : null].filter(Boolean);
  return times.length > 0 && <p className="text-muted-foreground">{times.join(' · ')}</p>;
}

export const nextRun = (next: string) => `следующий раз ${next}`;
