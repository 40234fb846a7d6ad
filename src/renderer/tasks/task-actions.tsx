import type { TaskCommandName, TaskView } from '../../shared/task-board.ts';
import { Button } from '../kit/button.tsx';

const ACTION_LABELS: Readonly<Record<TaskCommandName, string>> = {
  stop: 'Остановить',
  extend: 'Продлить',
  remove: 'Убрать',
};

interface TaskActionsProps {
  readonly task: TaskView;
  readonly busy: boolean;
  readonly onCommand: (command: TaskCommandName) => void;
}

/** What can be done with a task now. */
export function TaskActions({ task, busy, onCommand }: TaskActionsProps) {
  return task.actions.map((command) => (
    <Button
      key={command}
      look="outline"
      size="small"
      off={busy}
      aria-description={task.title}
      // By the second press of a double click the next task may have come up under the pointer.
      onClick={({ detail }) => detail < 2 && onCommand(command)}
      className={command === 'stop' ? 'hover:border-destructive hover:text-destructive' : ''}
    >
      {ACTION_LABELS[command]}
    </Button>
  ));
}
