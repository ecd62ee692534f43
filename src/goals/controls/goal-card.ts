import { withUnit } from '#foundation/text.ts';
import './goal-card.css';
import { addButton } from '#foundation/ui/add-button.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { memo } from '#foundation/ui/parts.ts';
import { progressBar } from '#foundation/ui/progress-bar.ts';
import type { Criterion, Goal } from '#plan/document/goal-types.ts';
import { goalCategory } from '#plan/goals/goal-categories.ts';
import { measureFraction, withoutDust } from '#plan/goals/goal-measures.ts';
import { measureMilestones } from '#plan/goals/milestones.ts';
import { pillarColor } from '#plan/goals/pillar-colours.ts';
import { satisfactionLabels } from '#plan/goals/pillar-words.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { figureField } from './measure-fields.ts';
import { noteProgress } from './reach-goal.ts';

const [fewestDots, mostDots] = [2, 20];

/** The milestones of a numeric goal as dots. Undefined if there are too few or too many of them to be useful. */
export function renderMilestoneDots(goal: Goal): HTMLElement | undefined {
  if (goal.measure.kind !== 'quantity' || !goal.measure.milestoneStep) return undefined;
  const steps = measureMilestones(goal);
  if (steps.length < fewestDots || steps.length > mostDots) return undefined;
  return makeDiv(
    'goal-dots',
    steps.map(({ label, reached }) =>
      buildElement('span', { class: reached ? 'goal-dot is-hit' : 'goal-dot', title: label }),
    ),
  );
}

/** The field for the current value of a numeric goal. Enter or the button stores it. */
export function renderMeasureUpdateField(store: PlanStore, { id, measure }: Goal): HTMLElement {
  if (measure.kind !== 'quantity') return makeDiv('');
  const field = figureField(measure.current, () => {});
  field.ariaLabel = 'Where you are now';
  const update = () => {
    const typed = field.valueAsNumber;
    if (!Number.isFinite(typed)) return;
    noteProgress(store, id, 'Noted progress', () => store.setGoalCurrent(id, typed));
  };
  return makeDiv('goal-update', field, addButton(field, update, 'Update'));
}

const questionText = (question: string): HTMLElement =>
  buildElement('p', { class: 'goal-card-question' }, `“${question}”`);

/** The buttons for rating a goal from 1 to 5. The current rating and the target are highlighted. */
export function renderStateScale(store: PlanStore, { id, measure }: Goal): HTMLElement {
  if (measure.kind !== 'state') return makeDiv('');
  const { current, target } = measure;
  const scale = makeDiv(
    'goal-scale',
    [1, 2, 3, 4, 5].map((rating) => {
      const word = satisfactionLabels[rating] ?? '';
      const rate = () => noteProgress(store, id, 'Noted progress', () => store.setGoalCurrent(id, rating));
      const classes = ['mini-btn goal-rating', rating === current && 'on', rating === target && 'is-target'];
      const button = makeButton(classes.filter(Boolean).join(' '), rate, word.replace('Very ', 'V. '));
      button.title = rating === target ? `${word} — your target` : word;
      button.ariaLabel = button.title;
      button.ariaPressed = String(rating === current);
      return button;
    }),
  );
  scale.role = 'group';
  return scale;
}

/** A criterion of a goal, as a button that ticks it. */
function criterionTick(store: PlanStore, goalId: string, { id, text, met }: Criterion): HTMLElement {
  const toggle = () =>
    store.batch(met ? 'Took a tick off' : 'Ticked what is true', () =>
      store.toggleCriterion(goalId, id, !met),
    );
  const button = makeButton(
    met ? 'goal-truth on' : 'goal-truth',
    toggle,
    makeSpan('goal-truth-tick', met && '✓'),
    text,
  );
  button.title = met ? 'Tick it back off if it stopped being true.' : 'Is this true yet?';
  button.ariaPressed = String(met);
  return button;
}

/** The criteria of a goal, and the question whether it feels achieved. "Yes" marks the goal as achieved. */
export function renderCriteriaBlock(store: PlanStore, { id, measure }: Goal): HTMLElement {
  if (measure.kind !== 'criteria') return makeDiv('');
  const { question, criteria, feltMet } = measure;
  const met = criteria.filter((criterion) => criterion.met).length;
  const isAllMet = met > 0 && met === criteria.length;
  const answer = (label: string, value: boolean) => {
    const isOn = feltMet === value;
    const say = () =>
      noteProgress(store, id, 'Answered whether it feels true', () =>
        store.setFeltMet(id, isOn ? null : value),
      );
    const button = makeButton(isOn ? 'mini-btn on' : 'mini-btn', say, label);
    button.ariaPressed = String(isOn);
    return button;
  };
  return makeDiv(
    'goal-truths',
    questionText(question),
    criteria.map((criterion) => criterionTick(store, id, criterion)),
    makeSpan(
      'goal-card-note',
      criteria.length > 0
        ? `${met} of ${criteria.length} named things are true`
        : 'No evidence named yet — this goal cannot be answered.',
    ),
    makeDiv(
      'goal-felt',
      makeSpan('', isAllMet ? 'All of it is true. Does it feel true?' : 'Does it feel true yet?'),
      answer('Yes', true),
      answer('Not yet', false),
    ),
    isAllMet &&
      feltMet === false &&
      makeSpan(
        'goal-card-note',
        'Everything you named is true and it still does not feel true. That is worth a conversation with yourself — either the evidence was the wrong evidence, or something else is in the way.',
      ),
  );
}

function progress(store: PlanStore, goal: Goal, colour: string) {
  const { id, measure } = goal;
  switch (measure.kind) {
    case 'quantity': {
      const { current, target, unit } = measure;
      const fraction = measureFraction(goal);
      return [
        makeDiv(
          'goal-card-line',
          buildElement('b', null, withUnit(withoutDust(current), unit)),
          ` → ${withUnit(withoutDust(target), unit)}`,
          makeSpan('goal-card-percent', `${Math.round(fraction * 100)}%`),
        ),
        progressBar(fraction, colour),
        renderMilestoneDots(goal),
        renderMeasureUpdateField(store, goal),
      ];
    }
    case 'state':
      return [questionText(measure.question), renderStateScale(store, goal)];
    case 'criteria':
      return renderCriteriaBlock(store, goal);
    case 'binary': {
      const { done } = measure;
      const note = (text: string) => makeSpan('goal-card-note', text);
      if (!done && goalCategory(goal) === 'achieved') return makeDiv('goal-felt', note('achieved'));
      const flip = () =>
        noteProgress(store, id, done ? 'Marked not done' : 'Marked done', () =>
          store.setGoalCurrent(id, !done),
        );
      const button = makeButton(done ? 'mini-btn on' : 'mini-btn', flip, done ? '✓ Done' : '✓ Mark done');
      button.ariaPressed = String(done);
      return makeDiv('goal-felt', button, note(done ? 'complete' : 'not yet'));
    }
  }
}

function drawGoalCard(store: PlanStore, goal: Goal): HTMLElement {
  const { id, title, why, pillarId } = goal;
  const colour = pillarColor(store.data, pillarById(store.data, pillarId));
  const rename = (name: string) => store.batch('Renamed the goal', () => store.renameGoal(id, name));
  return buildElement(
    'section',
    {
      class: 'goal-card',
      'aria-label': title,
      style: { '--dot': colour },
      dataset: { record: `goal:${id}` },
    },
    makeDiv('goal-card-head', makeSpan('pillar-dot'), renameableLabel(title, 'goal-card-title', rename)),
    why && makeDiv('goal-card-why', why),
    progress(store, goal, colour),
  );
}

/** A card with the progress of a goal and the controls to update it. */
export const renderGoalCard = memo((_store, goal) => goal.id, drawGoalCard);
