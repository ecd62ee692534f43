import type { Database } from '../database.ts';
import { type Call, type Routes, readJson } from '../exchange.ts';
import { type AccountReader, answerer, asPerson } from './accounts.ts';
import { type GoogleContent, type KeptTask, type KeptTaskList, stampChange } from './content.ts';
import { merge } from './merge.ts';
import { pageOf } from './paging.ts';
import { invalid, refuse } from './refusals.ts';
import { addList, addTask, checkTitle, settleTask } from './task-changes.ts';

/** Google Tasks, version 1. */
export function googleTasksRoutes(database: Database, base: string, readAccount: AccountReader): Routes {
  // Google's own pages hide a task when it is done there.
  const own = readAccount === asPerson ? { hidden: true } : {};
  const answer = answerer(database, readAccount, 'tasks');
  return {
    [`GET ${base}/users/@me/lists`]: answer(({ lists }, { query }) => ({
      kind: 'tasks#taskLists',
      ...pageOf(lists.map(showList), query, { usual: 20, most: 100 }),
    })),
    [`POST ${base}/users/@me/lists`]: answer((content, call) => showList(addList(content, readTitle(call)))),
    [`PATCH ${base}/users/@me/lists/:`]: answer((content, call, [listId]) => {
      const list = listOf(content, listId);
      Object.assign(list, { title: readTitle(call), updated: stampChange(content) });
      return showList(list);
    }),
    [`DELETE ${base}/users/@me/lists/:`]: answer((content, _, [listId]) => {
      const gone = listOf(content, listId);
      content.lists = content.lists.filter((list) => list !== gone);
      return undefined;
    }),

    [`GET ${base}/lists/:/tasks`]: answer((content, { query }, [listId]) => {
      const shown = listOf(content, listId).tasks.filter((task) => isAskedFor(task, query));
      return { kind: 'tasks#tasks', ...pageOf(shown.map(showTask), query, { usual: 20, most: 100 }) };
    }),
    [`POST ${base}/lists/:/tasks`]: answer((content, call, [listId]) =>
      showTask(addTask(content, listOf(content, listId), readJson(call))),
    ),
    [`GET ${base}/lists/:/tasks/:`]: answer((content, _, [listId, taskId]) =>
      showTask(taskOf(listOf(content, listId), taskId)),
    ),
    [`PATCH ${base}/lists/:/tasks/:`]: answer((content, call, [listId, taskId]) => {
      const { tasks } = listOf(content, listId);
      const task = taskOf({ tasks }, taskId);
      if (task.deleted) throw refuse('notFound');
      const changed = settleTask(merge(task, { ...readJson(call), ...own }), task, stampChange(content));
      tasks[tasks.indexOf(task)] = changed;
      return showTask(changed);
    }),
    [`DELETE ${base}/lists/:/tasks/:`]: answer((content, _, [listId, taskId]) => {
      const task = taskOf(listOf(content, listId), taskId);
      if (task.deleted) throw refuse('notFound');
      Object.assign(task, { deleted: true, updated: stampChange(content) });
      return undefined;
    }),
  };
}

function listOf({ lists }: GoogleContent, id: string | undefined): KeptTaskList {
  const list = id === '@default' ? lists[0] : lists.find((each) => each.id === id);
  if (!list) throw refuse('notFound');
  return list;
}

function taskOf({ tasks }: Pick<KeptTaskList, 'tasks'>, id: string | undefined): KeptTask {
  const task = tasks.find((each) => each.id === id);
  if (!task) throw refuse('notFound');
  return task;
}

function isAskedFor(task: KeptTask, query: URLSearchParams): boolean {
  const since = query.get('updatedMin');
  if (since && Number.isNaN(Date.parse(since))) throw invalid('Invalid value for updatedMin');
  return (
    (!since || Date.parse(task.updated) >= Date.parse(since)) &&
    (!task.deleted || query.get('showDeleted') === 'true') &&
    (!task.hidden || query.get('showHidden') === 'true') &&
    (task.status !== 'completed' || query.get('showCompleted') !== 'false')
  );
}

function readTitle(call: Call): string {
  const title = checkTitle(readJson(call).title);
  if (!title) throw invalid('Missing task list title');
  return title;
}

const showList = ({ tasks: _, ...list }: KeptTaskList) => ({ kind: 'tasks#taskList', ...list });
const showTask = (task: KeptTask) => ({ kind: 'tasks#task', ...task });
