import './goal-settings.css';
import type { GoalSetting } from '#boards/board-pieces.ts';
import { todayKey } from '#foundation/dates.ts';
import { buildElement, makeButton, makeDiv, makeGroup, makeSpan } from '#foundation/ui/element.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { renderGoalProgressBar } from '#goals/controls/goal-progress.ts';
import { measureHint, renderMeasureEditor } from '#goals/controls/measure-editor.ts';
import { lineField } from '#goals/controls/measure-fields.ts';
import { noteProgress } from '#goals/controls/reach-goal.ts';
import { goalPhotoButtons } from '#goals/goal-photo.ts';
import { photoView } from '#notes/pictures/photo-view.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { goalKindLabel } from '#plan/goals/goal-categories.ts';
import { measureKinds } from '#plan/goals/goal-measures.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import { hasPhoto } from '#plan/goals/visions.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { settledField } from '#tasks/settled-field.ts';
import { renderGoalPlan } from './goal-plan.ts';
import { changeGoal, changeMeasureKind, reasonField } from './goal-rows.ts';

/** The photo of a goal, with buttons to change it. */
export function renderGoalPhotoField(store: PlanStore, goal: Goal): HTMLElement {
  const { photo, title } = goal;
  return makeDiv(
    'goal-photo-field wrap-row',
    hasPhoto(photo) && photoView('goal-photo-now', photo, title),
    goalPhotoButtons(store, goal, 'Add photo'),
  );
}

/** The buttons for the kind of measure, each with an example. */
function typeButtons(store: PlanStore, goal: Goal): HTMLElement {
  return makeGroup(
    'goal-types',
    'Type',
    measureKinds.map(({ id: kind, label, example, blurb }) => {
      const isOn = goal.measure.kind === kind;
      const pick = () => changeMeasureKind(store, goal.id, kind);
      const button = makeButton(
        isOn ? 'mini-btn goal-type on' : 'mini-btn goal-type',
        pick,
        makeSpan('', label),
        makeSpan('goal-type-example', example),
      );
      button.title = blurb;
      button.ariaPressed = String(isOn);
      return button;
    }),
  );
}

function cadenceField({ cadencePerWeek }: Goal, onChange: (times: number | null) => void): HTMLElement {
  const label = 'How many times a week?';
  const field = buildElement('input', {
    class: 'cmp-input goal-figure',
    type: 'number',
    min: 0,
    max: 21,
    step: 1,
    placeholder: '—',
    value: String(cadencePerWeek ?? ''),
    'aria-label': label,
    onChange() {
      const typed = field.valueAsNumber;
      onChange(Number.isFinite(typed) ? Math.max(0, Math.round(typed)) : null);
    },
  });
  return field;
}

/** The settings of a goal, each with an explanation. */
export function goalSettingsSections(store: PlanStore, goal: Goal): readonly GoalSetting[] {
  const { id, title, measure } = goal;
  const kind = goalKindLabel(goal).toLowerCase();
  const change = (says: string, changes: Changes<Goal>) => changeGoal(store, id, says, changes);
  const about = `The ${kind}`;
  const finish = 'The finish line';
  const way = 'Getting there';
  const outcomeLabel = `What is the ${kind}?`;
  return [
    {
      group: about,
      label: outcomeLabel,
      wide: true,
      control: makeDiv(
        'goal-outcome',
        lineField(
          outcomeLabel,
          title || 'Run a half marathon in under two hours',
          goal.outcome ?? '',
          (outcome) => change('Changed the finish line', { outcome: outcome || undefined }),
        ),
      ),
      blurb:
        'The outcome, as a result rather than an activity — something you could one day call finished, with the number and the date in it. Leave it empty and the list’s name stands in for it.',
    },
    {
      group: about,
      label: 'Photo',
      control: renderGoalPhotoField(store, goal),
      blurb: 'Shown on its card on the Vision board.',
    },
    {
      group: about,
      label: 'Why',
      wide: true,
      control: reasonField(store, id, 'Because…'),
      blurb:
        'The reason, for the version of you in six months who has stopped caring. Assistant reads this every time, and reads it back to you when nothing has moved.',
    },
    {
      group: finish,
      label: 'What type of goal is this?',
      wide: true,
      control: typeButtons(store, goal),
      blurb:
        'It decides what the rest of this section asks for. Changing it later keeps everything else about the goal — the history is kept too, and kept apart, so an old run of pounds is never read as a run of ratings.',
    },
    {
      group: finish,
      label: 'How will you know you have got there?',
      wide: true,
      control: makeDiv(
        'goal-measure-field',
        renderMeasureEditor(store, goal),
        renderGoalProgressBar(store, goal),
      ),
      blurb: measureHint(measure),
    },
    {
      group: finish,
      label: 'By when?',
      control: settledField('date', goal.targetDate, 'By when?', (targetDate) =>
        change('Changed the target date', { targetDate }),
      ),
      blurb: 'Optional. A dated goal’s tasks grow urgent as the date gets close.',
    },
    {
      group: way,
      label: 'How will you do it?',
      wide: true,
      control: renderGoalPlan(store, goal),
      blurb:
        'What you have decided, in your own words. Not a specification — what is actually being done is the tasks and habits pointing at this goal, and the gap between the two is what Assistant is for.',
    },
    {
      group: way,
      label: 'How many times a week?',
      control: cadenceField(goal, (cadencePerWeek) => change('Changed the rhythm', { cadencePerWeek })),
      blurb:
        'For the goals that are a rhythm rather than a finish line — three lifts a week, one call home. Leave it empty if this one just ends.',
    },
    {
      group: 'Where it sits',
      label: 'Which part of your life?',
      control: selectControl(
        'Which part of your life?',
        goal.pillarId ?? '',
        userPillars(store.data).map((pillar) => ({ id: pillar.id, label: pillar.name })),
        (pillarId) => change('Changed the pillar', { pillarId }),
      ),
      blurb:
        'A pillar is a place, not a ranking — and it is what the hours spent on this goal are charged to in the week.',
    },
  ];
}

/** The buttons that change the stage of a goal, or delete it. */
export function renderGoalVerbs(store: PlanStore, goal: Goal, afterDelete: () => void): HTMLElement {
  const { id, status } = goal;
  const verb = (label: string, title: string, run: () => void) => {
    const button = makeButton('mini-btn', run, label);
    button.title = title;
    return button;
  };
  const change = (says: string, changes: Changes<Goal>) => () => changeGoal(store, id, says, changes);
  const remove = () => {
    store.deleteGoal(id);
    afterDelete();
    undoToast(store, 'Deleted');
  };
  const kind = goalKindLabel(goal).toLowerCase();
  const end = verb('Delete', `Deletes the ${kind}. Its tasks and projects stay.`, remove);
  end.classList.add('is-danger');
  return makeDiv(
    'goal-verbs',
    status === 'active'
      ? [
          verb(
            'Make it someday',
            'Not this season. It stops asking and waits under Someday goals.',
            change('Made it a someday goal', { status: 'dormant' }),
          ),
          verb('Mark achieved', 'You got there. It keeps its whole history.', () =>
            noteProgress(store, id, 'Marked the goal achieved', () =>
              store.updateGoal(id, { status: 'achieved', achievedAt: todayKey() }),
            ),
          ),
        ]
      : verb(
          'Make it a goal',
          'Pursue it again. It goes back to Goals.',
          change('Made it an active goal', { status: 'active' }),
        ),
    end,
  );
}
