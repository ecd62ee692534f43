import { compareKeys } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { cutText } from '#foundation/text.ts';
import { loweredScore, searchForm } from '#foundation/text-match.ts';
import { derived, derivedOfEach } from '#plan/document/derived.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalStatusWord } from '#plan/goals/goal-categories.ts';
import { isHabitTracking } from '#plan/habits/habit-rules.ts';
import { currentSpace, inCurrentSpace } from '#plan/lists/current-space.ts';
import { isSecludedItem, secludedListIds, secludedNotebookIds } from '#plan/lists/lists-on-pages.ts';
import { containerInSpace, taskInSpace, thingInSpace } from '#plan/lists/spaces.ts';
import { boxKinds } from '#plan/pages/display-options.ts';
import { searchablePages } from '#plan/pages/page-catalog.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';

export type SearchResultKind =
  | 'task'
  | 'note'
  | 'page'
  | 'goal'
  | 'project'
  | 'pillar'
  | 'habit'
  | 'list'
  | 'notepad'
  | 'dashboard'
  | 'view'
  | 'help'
  | 'tag';

/** One match for a query. */
export interface SearchResult {
  kind: SearchResultKind;
  /** The record's id; of a built-in page, a help entry or a tag its own name. */
  id: string;
  title: string;
  /** Where it lives, or what it is. */
  detail: string;
  /** Higher for a better match. */
  score: number;
  /** Finished or inactive, and shown dimmed. */
  muted: boolean;
  /** What it belongs to if somebody else shares it with the person. */
  shareId?: string | undefined;
}

/** Something that a search can find. If `detail` is a function, it is called only for matches. */
export interface Candidate {
  kind: SearchResultKind;
  id: string;
  title: string;
  detail: string | ((plan: PlanDocument) => string);
  /** Searched when the title does not match. */
  body?: string | undefined;
  muted?: boolean;
  shareId?: string;
}

/** A candidate with its texts in the form in which they are searched. */
interface Readable extends Candidate {
  lowTitle: string;
  lowBody: string;
}

const readable = (candidate: Candidate): Readable => ({
  ...candidate,
  lowTitle: searchForm(candidate.title),
  lowBody: searchForm(candidate.body ?? ''),
});

const readOthers = new WeakMap<Candidate, Readable>();

/** The same for a candidate from outside the plan, which is read only once. */
function readOnce(candidate: Candidate): Readable {
  const read = readOthers.get(candidate) ?? readable(candidate);
  readOthers.set(candidate, read);
  return read;
}

/** What is searched for. */
interface Query {
  text: string;
  /** Its words, if it has several. */
  words: readonly string[];
}

/** The score of texts that have all words of a query, but not next to one another. It is below that of any others. */
const scoreForWords = 30;

function scoreOf({ lowTitle, lowBody, muted }: Readable, { text, words }: Query): number {
  const inTitle = loweredScore(lowTitle, text);
  const isThere = (word: string) => lowTitle.includes(word) || lowBody.includes(word);
  const score =
    inTitle ||
    Math.round(loweredScore(lowBody, text, false) * 0.55) ||
    (words.length > 0 && words.every(isThere) ? scoreForWords : 0);
  return muted ? Math.round(score * 0.4) : score;
}

function taskDetail(plan: PlanDocument, { status, listId }: Task): string {
  if (status !== 'open') return status === 'done' ? 'done' : 'set aside';
  const list = recordById(plan.lists, listId) ?? plan.lists.find(({ isInbox }) => isInbox);
  return list?.name ?? 'Inbox';
}

/** A task that a search can find, also by its tags. */
interface TaskCandidate extends Readable {
  task: Task;
  lowTags: readonly string[];
}

const taskResult = (task: Task): Candidate => ({
  kind: 'task',
  id: task.id,
  title: task.title,
  detail: (plan) => taskDetail(plan, task),
  muted: task.status !== 'open',
});

function taskCandidate(task: Task): TaskCandidate {
  const { note, steps, tags = [] } = task;
  const body = steps?.length ? [note, ...steps.map(({ text }) => text)].join('\n') : note;
  const candidate = readable({ ...taskResult(task), body });
  return { ...candidate, task, lowTags: tags.map(searchForm) };
}

/** The score of a task. A match by a tag counts a little less than one in the title. */
function taskScore(candidate: TaskCandidate, query: Query): number {
  const { lowTags, lowTitle, muted } = candidate;
  if (lowTags.length > 0 && !loweredScore(lowTitle, query.text)) {
    const byTag = Math.max(...lowTags.map((tag) => loweredScore(tag, query.text)));
    if (byTag) return Math.round(byTag * (muted ? 0.4 : 0.9));
  }
  return scoreOf(candidate, query);
}

// These are kept, because every typed letter searches all of them.
const taskCandidatesOf = derivedOfEach(
  (task: Task) => task,
  () => taskCandidate,
);
const taskCandidates = derived((plan) => taskCandidatesOf(plan, plan.tasks));
const otherCandidates = derived((plan) => [...candidatesBesideTasks(plan)].map(readable));

function noteCandidate(plan: PlanDocument, note: Note): Candidate {
  const { id, title, body, notebookId, sectionId } = note;
  const notebook = recordById(plan.notepads, notebookId);
  if (!notebook) return { kind: 'note', id, title: title || 'Untitled note', detail: 'note', body };
  const firstLine = () => cutText(body.trim().split('\n')[0]?.trim() ?? '', 60);
  const detail = () => {
    const section = notebook.sections.find((one) => one.id === sectionId);
    return section ? `${notebook.name} › ${section.name}` : notebook.name;
  };
  return {
    kind: 'page',
    id,
    title: title.trim() || firstLine() || 'Untitled page',
    detail,
    body,
  };
}

const usedTags = derived((plan: PlanDocument): string[] => {
  const tagged = [plan.tasks, plan.notes, plan.habits, plan.goals, plan.lists ?? [], plan.notepads ?? []];
  return [...new Set(tagged.flatMap((records) => records.flatMap(({ tags = [] }) => tags)))];
});

/** The kind of a record, followed by its status unless the record is active. */
const kindAndStatus = (kind: string, status: string, isActive: boolean) =>
  isActive ? kind : `${kind} · ${status}`;

/** Everything but tasks that can be found. */
function* candidatesBesideTasks(plan: PlanDocument): Generator<Candidate> {
  const secluded = secludedNotebookIds(plan);
  for (const note of plan.notes) {
    if (secluded.has(note.notebookId ?? '') || isSecludedItem(plan, { note })) continue;
    yield noteCandidate(plan, note);
  }
  for (const goal of plan.goals) {
    const { id, title, why, status } = goal;
    const detail = kindAndStatus('goal', goalStatusWord(goal), status === 'active');
    yield { kind: 'goal', id, title, detail, body: why, muted: status !== 'active' };
  }
  for (const project of plan.projects ?? []) {
    const { id, title, definitionOfDone, status } = project;
    const detail = kindAndStatus('project', status, status === 'active');
    yield {
      kind: 'project',
      id,
      title,
      detail,
      body: definitionOfDone,
      muted: status !== 'active',
    };
  }
  for (const { id, name, stance, system } of plan.pillars) {
    if (!system) yield { kind: 'pillar', id, title: name, detail: `pillar · ${stance}` };
  }
  for (const habit of plan.habits) {
    if (isSecludedItem(plan, { habit })) continue;
    const tracking = isHabitTracking(habit);
    const detail = kindAndStatus('habit', habit.status ?? '', tracking);
    yield { kind: 'habit', id: habit.id, title: habit.label, detail, muted: !tracking };
  }
  for (const { id, name, isDefault, isInbox } of plan.lists) {
    if (isInbox || !isDefault) yield { kind: 'list', id, title: name, detail: 'list' };
  }
  for (const { id, name } of plan.notepads ?? []) {
    if (!secluded.has(id)) yield { kind: 'notepad', id, title: name, detail: 'notebook' };
  }
  for (const { id, name, target } of plan.dashboards ?? []) {
    if (!target || target === 'dashboard') yield { kind: 'dashboard', id, title: name, detail: 'your view' };
  }
  for (const id of searchablePages) yield { kind: 'view', id, title: pageLabel(id), detail: '' };
  for (const { id, name, short } of boxKinds) yield { kind: 'help', id, title: name, detail: short };
  for (const tag of usedTags(plan)) yield { kind: 'tag', id: tag, title: `#${tag}`, detail: 'tag' };
}

/** Whether a result is in the current space. Kinds of result that have no space always are. */
export function resultInSpace(plan: PlanDocument, { kind, id }: Pick<SearchResult, 'kind' | 'id'>): boolean {
  if (currentSpace() === 'all') return true;
  if (kind === 'task') {
    const task = recordById(plan.tasks, id);
    return !task || taskInSpace(plan, task);
  }
  if (kind === 'note' || kind === 'page') {
    const note = recordById(plan.notes, id);
    return !note || thingInSpace(plan, { note });
  }
  if (kind === 'habit') {
    const habit = recordById(plan.habits, id);
    return !habit || thingInSpace(plan, { habit });
  }
  if (kind === 'goal') {
    const goal = recordById(plan.goals, id);
    return !goal || inCurrentSpace(plan, goal.spaceId);
  }
  if (kind === 'notepad') return containerInSpace(plan, id);
  return kind !== 'list' || !recordById(plan.lists, id) || containerInSpace(plan, id);
}

const titleOrder = new Intl.Collator();

/** A candidate that matches a query, with its score. */
interface Answer {
  candidate: Candidate;
  score: number;
}

/** The best matches, best first. Titles are compared only among those that can get into the result. */
function bestOf(answers: readonly Answer[], limit: number): Answer[] {
  const scores = Float64Array.from(answers, ({ score }) => score).sort();
  const least = scores.at(-limit) ?? 0;
  return answers
    .filter(({ score }) => score >= least)
    .sort(
      (one, other) =>
        other.score - one.score || titleOrder.compare(one.candidate.title, other.candidate.title),
    )
    .slice(0, limit);
}

/** What is searched, unless it is everything in the plan. */
interface Searched {
  /** Searches only the tasks that pass this. */
  only?: ((task: Task) => boolean) | undefined;
  /** Searches these as well. Whoever gives the same ones for each letter is answered sooner. */
  also?: readonly Candidate[];
  /** Leaves out what doesn't pass this. */
  canShow?: (result: Pick<SearchResult, 'kind' | 'id' | 'shareId'>) => boolean;
}

function answersTo(
  plan: PlanDocument,
  query: Query,
  { only, also = [], canShow = () => true }: Searched,
): Answer[] {
  const secluded = secludedListIds(plan);
  const answers: Answer[] = [];
  const add = (candidate: Candidate, score: number) => {
    if (score <= 0 || !canShow(candidate)) return;
    if (candidate.shareId || resultInSpace(plan, candidate)) answers.push({ candidate, score });
  };
  for (const candidate of taskCandidates(plan)) {
    const { task } = candidate;
    if (!secluded.has(task.listId) && (!only || only(task))) add(candidate, taskScore(candidate, query));
  }
  if (only) return answers;
  for (const candidate of otherCandidates(plan)) add(candidate, scoreOf(candidate, query));
  for (const candidate of also) add(candidate, scoreOf(readOnce(candidate), query));
  return answers;
}

function allAnswers(plan: PlanDocument, typed: string, searched: Searched): Answer[] {
  const text = searchForm(typed.trim());
  const words = text.split(' ');
  if (text) return answersTo(plan, { text, words: words.length > 1 ? words : [] }, searched);
  return searched.only ? oldestOf(plan, searched.only) : [];
}

/** All tasks that a search finds among those that pass a test, in no order. */
export function tasksFound(plan: PlanDocument, typed: string, only: (task: Task) => boolean): Task[] {
  const answers = allAnswers(plan, typed, { only });
  return answers.flatMap(({ candidate }) => recordById(plan.tasks, candidate.id) ?? []);
}

/**
 * Everything in the plan that matches a query, best first. Something is also found if it has all words of the query in
 * another order. `count` is how many matches there are beyond the limit, too.
 *
 * With a test for tasks, only the tasks that pass it are searched. An empty query then returns the oldest of them.
 */
export function findAnything(
  plan: PlanDocument,
  typed: string,
  limit = 12,
  searched: Searched = {},
): { results: SearchResult[]; count: number } {
  const answers = allAnswers(plan, typed, searched);
  const best = typed.trim() ? bestOf(answers, limit) : answers.slice(0, limit);
  const results = best.map(({ candidate, score }) => {
    const { kind, id, title, detail, muted = false, shareId } = candidate;
    const where = typeof detail === 'string' ? detail : detail(plan);
    return { kind, id, title, detail: where, score, muted, ...(shareId && { shareId }) };
  });
  return { results, count: answers.length };
}

function oldestOf(plan: PlanDocument, only: (task: Task) => boolean): Answer[] {
  const secluded = secludedListIds(plan);
  return plan.tasks
    .filter((task) => !secluded.has(task.listId) && only(task) && taskInSpace(plan, task))
    .sort((one, other) => compareKeys(one.createdAt, other.createdAt))
    .map((task) => ({ candidate: taskResult(task), score: 1 }));
}

const pageOfKind: Readonly<Partial<Record<SearchResultKind, string>>> = {
  note: 'notes',
  page: 'notepads',
  habit: 'habits',
  task: 'tasks',
  help: 'start',
};

/** The address of the page on which a result is found. */
export function searchResultRoute({ kind, id }: Pick<SearchResult, 'kind' | 'id'>): string {
  if (kind === 'view') return id;
  return pageOfKind[kind] ?? `${kind === 'dashboard' ? 'views' : kind}?q=${encodeURIComponent(id)}`;
}
