import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { defaultImpactLevel, impactEnabled } from '#plan/tasks/impact.ts';
import { normalizeRepeatRule } from '#plan/tasks/repeat-rules.ts';
import { ringLine } from '#tasks/pickers/ring-line.ts';
import { dayTriButtons, reminderTriButtons, timeChoiceBar } from '#tasks/pickers/schedule-buttons.ts';
import { buildWherePickers } from '#tasks/pickers/where-pickers.ts';
import { settledField } from '#tasks/settled-field.ts';
import { deadlineLine, impactSegments } from '#tasks/task-controls.ts';
import { attachControls } from './attach-field.ts';
import { adder, type FieldsView, fieldRow, whereRow } from './field-row.ts';
import { linkedToRow } from './linked-to.ts';
import {
  chooseRepeat,
  chooseTime,
  newReminder,
  newTaskLinks,
  newTaskListId,
  newTaskPillars,
  setTaskLink,
  setTaskPillars,
} from './new-item.ts';
import { type PlannedTask, plannedTask, ringOfNewTask } from './planned-task.ts';
import { type NewRepeatField, newRepeatRow, repeatAdder } from './repeat-field.ts';
import { namesDay } from './typed-task.ts';

function listRow({ item, line }: FieldsView, listId: string): HTMLElement {
  const { store, task } = item;
  if (task.boardTitle && !newTaskListId(item, line)) {
    const change = () => {
      task.listId = listId;
    };
    return whereRow(
      'List',
      makeSpan('newitem-board', task.boardTitle),
      makeButton('mini-btn', change, 'Change'),
    );
  }
  const { where } = buildWherePickers(store, {
    listId,
    onChange: (picked) => {
      task.listId = picked;
    },
  });
  return whereRow('List', where);
}

function reminderButtons({ item: { store, task } }: FieldsView, planned: PlannedTask): HTMLElement {
  return reminderTriButtons(
    store,
    { ...planned, repeats: planned.repeat !== null },
    ({ remindAt, remindRule }) => {
      if (remindRule) task.reminder = { kind: 'rule', rule: remindRule };
      else task.reminder = remindAt ? { kind: 'at', at: remindAt } : null;
    },
  );
}

function deadlineRow({ item: { task } }: FieldsView): HTMLElement | null {
  if (!task.deadline) return null;
  const day = settledField('date', task.deadline, 'Deadline date', (picked) => {
    task.deadline = picked;
  });
  const time = settledField('time', task.deadlineTime, 'Deadline time (optional)', (picked) => {
    task.deadlineTime = picked;
  });
  time.title = 'Optional — leave empty for the end of the day';
  const clear = makeButton(
    'icon-btn',
    () => {
      task.deadline = task.deadlineTime = null;
    },
    '×',
  );
  clear.title = clear.ariaLabel = 'No deadline';
  return fieldRow('Deadline', deadlineLine(day, time, clear));
}

/** The field for a longer text about a new item. */
export function descriptionField(
  { item }: FieldsView,
  name = 'Task description or details',
): HTMLTextAreaElement {
  const field = buildElement('textarea', {
    class: 'cmp-input newitem-text',
    rows: 2,
    placeholder: 'Description…',
    'aria-label': name,
    spellcheck: true,
    value: item.typed.description,
    onInput: () => {
      item.typed.description = field.value;
    },
  });
  return field;
}

/** The fields of a new task. */
export function taskFields(view: FieldsView): Child[] {
  const { item, line } = view;
  const { store, task } = item;
  const { data } = store;
  const listId = newTaskListId(item, line) ?? store.taskHome().id;
  const list = recordById(data.lists, listId);
  const planned = plannedTask(item, line, listId);
  const { scheduledFor: day, scheduledStart: time, repeat } = planned;
  const showsTime = day !== null && (time !== null || task.showsTime);
  const reminder = newReminder(task, line);
  const ring = ringLine(store, ringOfNewTask(data, planned));

  const setDay = (picked: DayKey | null, pickedTime: ClockTime | null = time) => {
    // From now on, dates in the title are ignored. But the repeat rule from the title was already shown, so it stays.
    if (line.repeat) task.repeat ??= normalizeRepeatRule(line.repeat);
    task.day = picked;
    if (!picked || !pickedTime) task.time = undefined;
    else if (pickedTime !== time) chooseTime(task, line, pickedTime);
    // A time that was only typed can still be corrected there, unless it goes with a date.
    else if (namesDay(line)) task.time = pickedTime;
    if (!picked) task.showsTime = false;
  };
  const setTime = (picked: ClockTime | null) => {
    if (picked) chooseTime(task, line, picked);
    else {
      task.time = undefined;
      task.clearedTime = line.scheduledStart;
      task.showsTime = false;
    }
  };
  const repeatField: NewRepeatField = {
    rule: repeat,
    day,
    set: (rule) => {
      chooseRepeat(task, rule, day);
      if (rule && !day) setDay(todayKey());
    },
    move: (picked, rule) => {
      chooseRepeat(task, rule, picked);
      setDay(picked);
    },
  };
  const addTime = () => {
    task.showsTime = true;
    if (!day) setDay(todayKey());
  };
  const addReminder = () => {
    task.reminder = { kind: 'first' };
  };
  const addDeadline = () => {
    task.deadline = day ?? todayKey();
  };
  const adders = [
    !showsTime && adder('Time', addTime),
    !reminder && adder('Reminder', addReminder),
    !task.deadline && adder('Deadline', addDeadline),
    repeatAdder(repeatField),
  ].filter(Boolean);
  const impact = task.impact ?? line.impact ?? list?.taskDefaults?.impact ?? defaultImpactLevel(data);

  return [
    listRow(view, listId),
    fieldRow(
      'Day',
      dayTriButtons(day, time, (picked, pickedTime) => {
        setDay(picked, pickedTime);
      }),
      !showsTime && !reminder && ring,
    ),
    showsTime && fieldRow('Time', timeChoiceBar(data.settings, time, setTime), !reminder && ring),
    reminder && fieldRow('Reminder', reminderButtons(view, planned), ring),
    deadlineRow(view),
    newRepeatRow(repeatField),
    adders.length > 0 && makeDiv('newitem-adders', adders),
    impactEnabled(data) &&
      fieldRow(
        'Impact',
        impactSegments(impact, (picked) => {
          task.impact = picked;
        }),
      ),
    descriptionField(view),
    linkedToRow(
      view,
      {
        pillarsNow: () => newTaskPillars(task, line),
        setPillars: (ids) => setTaskPillars(task, line, ids),
        inherited: { ids: pillarIdsOf(list), from: `From ${list?.name ?? ''}` },
        links: {
          now: newTaskLinks(task, line),
          withNotes: true,
          set: (link, on) => setTaskLink(task, line, link, on),
        },
      },
      attachControls(task, view.keepSoon),
    ),
  ];
}
