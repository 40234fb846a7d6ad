/*
 * Keeps a small task board in the caller's records and offers tools to read and change it. Tools
 * for a single task go through withTask, which finds the task or refuses; those that edit fields
 * add changing, which saves the merged record. The other tools load all tasks and filter them in
 * memory, except create_task, which saves a new one, and list_team, which returns a constant. A
 * project has no record of its own: it exists as long as some task names it.
 */
import { type Result, refusal, success } from '../../src/shared/result.ts';
import { newIdentifier } from '../box/storage/new-identifier.ts';
import { findByWords } from '../find-by-words.ts';
import { type Caller, type PracticeService, readDay, type ServiceRecords, textInputs } from './practice-service.ts';

interface Task {
  readonly project: string;
  readonly title: string;
  readonly assignee: string;
  /**
   * A day as YYYY-MM-DD. Both tools that write it check it with readDay first, because
   * list_overdue compares it as plain text.
   */
  readonly due: string;
  readonly status: string;
  readonly comments: readonly string[];
}

/**
 * set_status accepts just these texts, and reports count by them in this order. The first and the
 * last are also written out literally in create_task and list_overdue, so a renamed status has to
 * change there as well.
 */
const STATUSES = ['новая', 'в работе', 'на проверке', 'готова'];
const TEAM = [
  { name: 'Дарья Нечаева', role: 'Руководитель проекта' },
  { name: 'Павел Гордеев', role: 'Системный администратор' },
  { name: 'Инна Полякова', role: 'Специалист по кадрам' },
];

/**
 * The kind 'tasks' is the key under which the records are kept; with another name the tasks
 * already stored would no longer be found.
 */
const tasksOf = ({ recordsOf }: Caller) => recordsOf<Task>('tasks');
const TASK = { task: 'Номер задачи' };

/** Does something with the task that the arguments name. */
const withTask =
  (
    work: (
      task: Task & { readonly id: string },
      args: Readonly<Record<string, string>>,
      tasks: ServiceRecords<Task>,
    ) => Result<unknown>,
  ) =>
  (args: Readonly<Record<string, string>>, caller: Caller): Result<unknown> => {
    const tasks = tasksOf(caller);
    // The tool runner refuses missing or blank arguments before it gets here, so the fallback
    // mainly satisfies the type. An unknown number ends in a refusal that tells the model where to
    // look it up.
    const task = tasks.find(args.task ?? '');
    return task
      ? work(task, args, tasks)
      : refusal(`There is no task ${args.task}. Look its number up with find_tasks.`);
  };

/** Changes the task that the arguments name. */
const changing = (changes: (task: Task, args: Readonly<Record<string, string>>) => Result<Partial<Task>>) =>
  withTask((task, args, tasks) => {
    const change = changes(task, args);
    // A refused change returns before the save, so the stored task stays as it was.
    if (!change.ok) return change;
    // Fields in the change replace those of the task and the rest carry over, including the id,
    // under which the record is saved again. A change of { status: 'готова' } leaves title, due
    // and comments alone.
    const changed = { ...task, ...change.value };
    tasks.save(changed);
    return success(changed);
  });

/**
 * Gives one entry for each status, even when its count is zero: two new tasks and one finished one
 * give 2, 0, 0, 1.
 */
const summaryOf = (tasks: readonly Task[]) =>
  STATUSES.map((status) => ({ status, tasks: tasks.filter((task) => task.status === status).length }));

export const PROJECTS: PracticeService = {
  name: 'Проекты',
  signIn: 'open',
  tools: [
    {
      name: 'list_projects',
      description: 'Показывает проекты и сколько в них задач',
      inputSchema: textInputs({}),
      group: 'read',
      run(_, caller) {
        const tasks = tasksOf(caller).all();
        // The Set drops repeated names and keeps the order in which they first appear. Deleting
        // the last task of a project therefore removes it from this list.
        const names = [...new Set(tasks.map(({ project }) => project))];
        return success(names.map((name) => ({ name, tasks: tasks.filter(({ project }) => project === name).length })));
      },
    },
    {
      name: 'find_tasks',
      description: 'Находит задачи по словам, проекту или исполнителю',
      inputSchema: textInputs({ query: 'Слова из задачи, проект или имя' }),
      group: 'read',
      run: ({ query = '' }, caller) =>
        success(
          findByWords(tasksOf(caller).all(), query, ({ project, title, assignee }) =>
            [project, title, assignee].join(' '),
          ),
        ),
    },
    {
      name: 'get_task',
      description: 'Показывает задачу с обсуждением',
      inputSchema: textInputs(TASK),
      group: 'read',
      run: withTask((task) => success(task)),
    },
    {
      name: 'list_team',
      description: 'Показывает, кто работает над проектами',
      inputSchema: textInputs({}),
      group: 'read',
      run: () => success(TEAM),
    },
    {
      name: 'list_overdue',
      description: 'Показывает задачи, срок которых прошёл к указанному дню',
      inputSchema: textInputs({ date: 'День, ГГГГ-ММ-ДД' }),
      group: 'read',
      run({ date = '' }, caller) {
        // The day is checked for its form, since the comparison below is between texts. Text order
        // matches calendar order only when both sides are YYYY-MM-DD: '2026-03-04' < '2026-03-05'
        // is overdue, while a task due on the given day itself is not.
        const day = readDay(date);
        if (!day.ok) return day;
        return success(
          tasksOf(caller)
            .all()
            .filter(({ due, status }) => due < date && status !== 'готова'),
        );
      },
    },
    {
      name: 'create_task',
      description: 'Создаёт задачу в проекте',
      inputSchema: textInputs({ project: 'Проект', title: 'Что сделать', due: 'Срок, ГГГГ-ММ-ДД' }),
      group: 'write',
      run({ project = '', title = '', due = '' }, caller) {
        // Only the check matters here; the task keeps the text it was given, not the parsed Date.
        // A day that does not exist, such as 2026-02-30, is refused before anything is saved.
        const day = readDay(due);
        if (!day.ok) return day;
        const task = { id: newIdentifier(), project, title, due, assignee: '', status: 'новая', comments: [] };
        tasksOf(caller).save(task);
        return success(task);
      },
    },
    {
      name: 'assign_task',
      description: 'Назначает исполнителя и сообщает ему об этом',
      inputSchema: textInputs({ ...TASK, assignee: 'Имя исполнителя' }),
      group: 'write',
      run: changing((_, { assignee = '' }) => success({ assignee })),
    },
    {
      name: 'set_status',
      description: 'Меняет состояние задачи',
      inputSchema: textInputs({ ...TASK, status: `Одно из: ${STATUSES.join(', ')}` }),
      group: 'write',
      run: changing((_, { status = '' }) =>
        STATUSES.includes(status) ? success({ status }) : refusal(`status must be one of: ${STATUSES.join(', ')}.`),
      ),
    },
    {
      name: 'move_deadline',
      description: 'Переносит срок задачи',
      inputSchema: textInputs({ ...TASK, due: 'Новый срок, ГГГГ-ММ-ДД' }),
      group: 'write',
      run: changing((_, { due = '' }) => {
        const day = readDay(due);
        return day.ok ? success({ due }) : day;
      }),
    },
    {
      name: 'add_comment',
      description: 'Добавляет сообщение в обсуждение задачи',
      inputSchema: textInputs({ ...TASK, text: 'Текст сообщения' }),
      group: 'write',
      run: changing(({ comments }, { text = '' }) => success({ comments: [...comments, text] })),
    },
    {
      name: 'publish_report',
      description: 'Публикует отчёт о проекте для заказчика',
      inputSchema: textInputs({ project: 'Проект' }),
      group: 'destructive',
      run({ project = '' }, caller) {
        const tasks = tasksOf(caller)
          .all()
          .filter((task) => task.project === project);
        // Without tasks there is no project, so a mistyped name gets a refusal instead of a
        // summary full of zeros. The name must match exactly.
        if (tasks.length === 0) return refusal(`There is no project ${project}. See list_projects.`);
        return success({ published: project, summary: summaryOf(tasks) });
      },
    },
    {
      name: 'delete_task',
      description: 'Удаляет задачу вместе с обсуждением',
      inputSchema: textInputs(TASK),
      group: 'destructive',
      run: withTask(({ id }, _, tasks) => {
        // withTask has already found the task, so an unknown number never reaches this line.
        tasks.remove(id);
        return success({ deleted: id });
      }),
    },
  ],
};
