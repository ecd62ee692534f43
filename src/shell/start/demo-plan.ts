import type { ClockTime, DayKey, Impact, Photo } from '#foundation/basic-types.ts';
import { buildConfig } from '#foundation/build-settings.ts';
import { addDays, todayKey, weekStart } from '#foundation/dates.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Habit, HabitRecurrence } from '#plan/document/habit-types.ts';
import { onboardingTasks, sampleHabit, sampleTaskId } from '#plan/document/plan-constants.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { addDemoCalendar } from './demo-calendar.ts';

/** A task of the sample plan. Days are counted from today. */
interface SampleTask {
  title: string;
  lane?: string;
  day?: number;
  at?: ClockTime;
  minutes?: number;
  impact?: Impact;
  /** The day of its deadline. */
  due?: number;
  pinned?: boolean;
  /** How many days ago the task was created. */
  age?: number;
  onWorkdays?: boolean;
  done?: boolean;
}

const boardLanes = ['To do', 'Doing', 'Done'];

const certificationTasks: readonly SampleTask[] = [
  { title: 'Ask Dana which mock exams she liked', age: 3 },
  { title: 'Book the exam date', lane: 'To do', day: 1, impact: 'high', due: 6, pinned: true },
  { title: 'Practice exam, second half', lane: 'To do', day: 3, minutes: 90 },
  { title: 'Flashcards for the risk chapter', lane: 'To do', minutes: 60 },
  { title: 'Read chapter 7: stakeholders', lane: 'Doing', day: 0, at: '19:30', minutes: 45 },
  { title: 'Read chapter 6: communication', lane: 'Doing', done: true },
  { title: 'Set up a study corner', lane: 'Doing', done: true },
];

const weightTasks: readonly SampleTask[] = [
  { title: 'Plan next week’s lunches', lane: 'To do', day: 2 },
  { title: 'Walk after dinner', lane: 'To do', day: 0, minutes: 30 },
  { title: 'Find a swimming class', lane: 'Doing', age: 12 },
  { title: 'Swap soda for sparkling water', lane: 'Doing', done: true },
  { title: 'Get a kitchen scale', lane: 'Done', done: true },
];

const homeTasks: readonly SampleTask[] = [
  { title: 'Call the plumber about the tap', lane: 'To do', day: -1, impact: 'medium' },
  { title: 'Pick up the kids', lane: 'To do', day: 0, at: '15:15', minutes: 30, onWorkdays: true },
  { title: 'Sort the photos from spring', lane: 'To do', impact: 'low', age: 160 },
  { title: 'Buy a birthday present for Grandma', lane: 'To do', day: 4, due: 9 },
];

/** A vision of the sample plan, with a picture, with an icon, or only with text. */
interface SampleVision {
  pillar: 'life' | 'work' | 'health';
  title: string;
  description: string;
  picture?: string;
  glyph?: string;
}

const visions: readonly SampleVision[] = [
  {
    pillar: 'life',
    picture: 'table',
    title: 'Long dinners',
    description: 'Everyone at one table, nobody in a hurry.',
  },
  {
    pillar: 'work',
    picture: 'team',
    title: 'Leading my own team',
    description: 'Work that others grow by, too.',
  },
  {
    pillar: 'health',
    picture: 'trail',
    title: 'Up the mountain',
    description: 'A day’s hike, and dancing in the evening.',
  },
  {
    pillar: 'health',
    picture: 'lake',
    title: 'Swimming every summer',
    description: 'Across the lake and back again.',
  },
  {
    pillar: 'life',
    glyph: '🌱',
    title: 'A garden that feeds us',
    description: 'Tomatoes, beans, and herbs by the kitchen door.',
  },
  {
    pillar: 'work',
    title: 'Home by five',
    description: 'The evening belongs to the people I do all this for.',
  },
];

/** A drawing that is part of the application. */
const drawing = (name: string): Photo => ({ url: `${location.origin}/demo/${name}.svg` });

/** The picture of a vision: a photo if the build has one, or otherwise a drawing. */
function pictureOf(index: number, name: string): Photo {
  const photo = buildConfig.demoPhotos[index];
  return photo ? { url: `${photo}?w=1200&q=70&auto=format&fit=crop` } : drawing(name);
}

/** The next June 30, for the date of the exam. */
function endOfJune(today: DayKey): DayKey {
  const year = Number(today.slice(0, 4));
  return today.slice(5) <= '06-30' ? `${year}-06-30` : `${year + 1}-06-30`;
}

function removeStarterContent(store: PlanStore): void {
  for (const id of [sampleTaskId, ...onboardingTasks.map((task) => task.id)]) store.deleteTask(id);
  store.deleteHabit(sampleHabit.id);
}

function addTasks(store: PlanStore, listId: string, tasks: readonly SampleTask[]): void {
  const today = todayKey();
  const lanes = store.data.lists.find(({ id }) => id === listId)?.lanes ?? [];
  for (const { title, lane, day, at, minutes, impact, due, pinned, age, onWorkdays, done } of tasks) {
    const { id } = store.addTask(title, { listId, estimateMin: minutes });
    const laneId = lanes.find(({ name }) => name === lane)?.id;
    if (laneId) store.setTaskLane(id, laneId);
    if (day !== undefined) store.scheduleTask(id, addDays(today, day), at);
    if (impact) store.updateTask(id, { impact });
    if (age) store.updateTask(id, { createdAt: new Date(Date.now() - age * 86_400_000).toISOString() });
    if (due !== undefined) store.setTaskDeadline(id, addDays(today, due));
    if (pinned) store.setStarred('task', id, true);
    if (onWorkdays) store.setTaskRepeat(id, { unit: 'week', n: 1, days: [1, 2, 3, 4, 5], from: 'scheduled' });
    if (done) store.toggleTaskDone(id);
  }
}

/**
 * Adds a habit with marks in the current week and the three weeks before. Days are counted from the first day of the
 * week.
 */
function addHabit(
  store: PlanStore,
  label: string,
  recurrence: HabitRecurrence | undefined,
  days: readonly number[],
  serves: Partial<Habit>,
): void {
  const today = todayKey();
  const firstWeek = addDays(weekStart(today), -21);
  const { id } = store.addHabit(label, {
    createdAt: firstWeek,
    ...(recurrence && { recurrence }),
    ...serves,
  });
  for (const week of [0, 7, 14, 21]) {
    for (const offset of days) {
      const day = addDays(firstWeek, week + offset);
      if (day <= today) store.setHabitState(id, 'done', day);
    }
  }
}

function addNotes(store: PlanStore, goalId: string): void {
  const lines = (...text: string[]) => text.join('\n');
  store.addNote({
    title: 'This week',
    body: lines('Exam date is the thing.', 'Early nights.', 'Something fun on Saturday.'),
    pinned: true,
    colour: 'yellow',
  });
  store.addNote({
    title: 'What the exam asks',
    body: lines('180 questions in 230 minutes, two breaks.'),
    attachedToType: 'goal',
    attachedToId: goalId,
  });
  store.addNote({
    title: 'Soup that everyone eats',
    body: lines('Lentils, carrots, cumin.'),
    colour: 'green',
  });
  store.addNotepad('Family', {
    section: 'Summer trip',
    title: 'Packing',
    body: lines('Tent and pegs', 'Rain jackets', 'The good deck of cards'),
  });
}

function fill(store: PlanStore): void {
  const today = todayKey();
  // The activity log must not mention the removed starter content.
  for (const { id } of [...(store.data.activity ?? [])]) store.removeActivity(id);
  const pillars = {
    life: store.addPillar('Everyday Life', { glyph: '🏡', hue: 160, satisfaction: 3 }).id,
    work: store.addPillar('Work', { glyph: '💼', hue: 220, satisfaction: 2, desiredSatisfaction: 4 }).id,
    health: store.addPillar('Health', {
      glyph: '💪',
      hue: 10,
      satisfaction: 2,
      desiredSatisfaction: 5,
      goingWell: 'Breakfast at the table, and asleep by eleven.',
      couldImprove: 'Too much sitting. The evenings are free for a walk.',
    }).id,
  };
  const addGoal = (title: string, pillarId: string, fields: Partial<Goal> = {}) => {
    const { id } = store.addGoal({
      title,
      pillarId,
      why: '',
      cadencePerWeek: null,
      targetDate: null,
      ...fields,
    });
    // These goals started some time ago.
    store.updateGoal(id, { createdAt: addDays(today, -60) });
    return id;
  };
  const certification = addGoal('Earn the PMP certificate', pillars.work, {
    outcome: 'Pass the exam at the first try',
    why: 'It opens the door to bigger projects.',
    targetDate: endOfJune(today),
  });
  const weight = addGoal('Lose 30 pounds', pillars.health, {
    why: 'To keep up with the kids, and with myself.',
    measure: { kind: 'quantity', unit: 'lb', start: 210, current: 203.5, target: 180, milestoneStep: 5 },
    measureLog: [0, 1, 2, 3].map((week) => ({
      at: new Date(Date.now() - (28 - 7 * week) * 86_400_000).toISOString(),
      value: [210, 207.5, 205, 203.5][week] ?? 0,
      kind: 'quantity',
      unit: 'lb',
    })),
    targetDate: addDays(today, 200),
    impact: 'high',
  });
  addGoal('Enjoy my evenings again', pillars.life, {
    measure: {
      kind: 'state',
      question: 'How content am I with my evenings?',
      start: 2,
      current: 3,
      target: 4,
    },
    targetDate: addDays(today, 90),
  });
  addGoal('Be at home in this town', pillars.life, {
    measure: {
      kind: 'criteria',
      question: 'What would make it ours?',
      criteria: [
        { id: 'c1', text: 'Friends who drop by', met: true },
        { id: 'c2', text: 'A favorite place for Sunday breakfast', met: true },
        { id: 'c3', text: 'The neighbors know our names', met: false },
      ],
      feltMet: null,
      lastAskedAt: null,
    },
  });
  addGoal('Learn to play the cello', pillars.life, {
    status: 'dormant',
    horizon: { n: 2, unit: 'years' },
    photo: drawing('cello'),
  });
  addGoal('A cabin by the lake', pillars.life, { status: 'dormant', horizon: { n: 8, unit: 'years' } });
  addGoal('Give a talk at a conference', pillars.work, {
    status: 'dormant',
    horizon: { n: 9, unit: 'months' },
    impact: 'medium',
  });
  addGoal('One evening a week without screens', pillars.life, { status: 'maintaining' });
  addGoal('Run five kilometers', pillars.health, { status: 'achieved', achievedAt: addDays(today, -40) });

  visions.forEach(({ pillar, picture, ...fields }, index) => {
    store.addPillarVision(pillars[pillar], { ...fields, photo: picture ? pictureOf(index, picture) : null });
  });

  const addList = (
    name: string,
    glyph: string,
    laneNames: string[],
    serves: object,
    tasks: readonly SampleTask[],
  ) => {
    const { id } = store.addList(name, { glyph, laneNames, ...serves });
    addTasks(store, id, tasks);
    return id;
  };
  const study = addList(
    'PMP Certification',
    '📘',
    boardLanes,
    { servesGoalId: certification },
    certificationTasks,
  );
  addList('Lose 30', '🥗', boardLanes, { servesGoalId: weight }, weightTasks);
  addList('Home', '🏠', ['To do', 'Done'], { pillarId: pillars.life }, homeTasks);

  addHabit(store, 'Study for half an hour', { kind: 'quota', times: 5, per: 'week' }, [0, 2, 3], {
    goalId: certification,
  });
  addHabit(store, 'Eat a real breakfast', undefined, [0, 1, 2, 3, 4, 5], { goalId: weight, at: '08:00' });
  addHabit(store, 'Weigh in', { kind: 'fixed', days: [1] }, [0], { goalId: weight });
  addHabit(store, 'Go to bed by eleven', undefined, [0, 1, 2, 3, 4, 5, 6], { pillarId: pillars.health });

  const logged: [title: string, daysAgo: number, minutes: number, pillarId: string][] = [
    ['Movie night with the kids', 1, 120, pillars.life],
    ['Bike ride along the river', 2, 90, pillars.health],
    ['Helped Dana prepare her talk', 3, 45, pillars.work],
  ];
  for (const [title, daysAgo, minutes, pillarId] of logged) {
    store.logTime({ title, day: addDays(today, -daysAgo), minutes, pillarId });
  }
  addNotes(store, certification);
  addDemoCalendar(store, { work: pillars.work, study });
}

/** Fills a new plan with sample content. Nothing of it can be undone. */
export function seedDemoPlan(store: PlanStore): void {
  store.applying(() => removeStarterContent(store));
  store.applying(() => fill(store));
}
