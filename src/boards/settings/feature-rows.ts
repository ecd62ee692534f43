/*
 * Draws a row with a checkbox for each list feature on offer to a board, and switches features
 * through the store. Every row is worked out from the set of features that was on when the rows
 * were drawn: whether its switch is blocked, what removal would cost, and whether the question
 * about that cost is open. A press flips the feature at once, or, if removal has a cost, first
 * notes the question in a map shared by all boards. Leaving the page empties that map.
 */
import './feature-rows.css';
import type { BoardKind, BoardRef } from '#foundation/basic-types.ts';
import { SignalMap } from '#foundation/signals.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { smallCheckbox } from '#foundation/ui/fields.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import {
  featureBlockers,
  featureRemovalCost,
  type ListFeature,
  listFeature,
  listFeatures,
} from '#plan/boards/board-features.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';

// For each board, the feature whose removal the person has to confirm.
const removalAsked = new SignalMap<string, string>();
onLeavePage(() => removalAsked.clear());

const assistantFeatures: ReadonlySet<string> = new Set(['coach', 'checkin']);

/**
 * Joins words as English does: "A", "A and B", "A, B, and C".
 */
const inWords = (words: readonly string[]): string => new Intl.ListFormat('en').format(words);
const labelsOf = (features: readonly ListFeature[]): string => inWords(features.map(({ label }) => label));

/** The names of the settings panes for a feature. */
function settingPlaces({ fields }: ListFeature, kind: BoardKind): string[] {
  const place: Readonly<Record<string, string>> = { gtaskList: 'Google Tasks', context: 'Assistant' };
  // A field without an entry in `place` counts as "Goal" on a goal and is dropped elsewhere, since
  // `flatMap` flattens the empty array away. The set names each pane once: two unmapped fields and
  // `context` on a goal give "Goal" and "Assistant".
  return [...new Set(fields.flatMap((field) => place[field] ?? (kind === 'goal' ? 'Goal' : [])))];
}

/** The reason why a feature can't be switched now, or an empty string. */
function blockedReason(feature: ListFeature, kind: BoardKind, on: ReadonlySet<string>): string {
  if (on.has(feature.id)) {
    // A feature that is on can be held in place by other features that are on, so the check runs
    // against `on` and not against all features.
    const blockers = featureBlockers(feature.id, kind, on);
    const [needs, that] = blockers.length === 1 ? ['needs', 'that'] : ['need', 'those'];
    return blockers.length
      ? `${labelsOf(blockers)} ${needs} this, so it cannot come off yet. Take ${that} off first.`
      : '';
  }
  // An id that `listFeature` doesn't find is dropped, so it neither blocks the row nor leaves a
  // gap in the sentence.
  const missing = feature.requires.filter((id) => !on.has(id)).flatMap((id) => listFeature(id) ?? []);
  return missing.length ? `Needs ${labelsOf(missing)} first.` : '';
}

/**
 * The switches for the features of a goal. `onMoved` is called if the change turns the goal into another kind of board.
 */
export function featuresRow(
  store: PlanStore,
  board: BoardRef,
  onMoved: (board: BoardRef) => void,
): HTMLElement {
  const { kind, id } = board;
  // The kind is part of the key, so a list and a goal with equal ids can't share a question.
  const key = `${kind}:${id}`;
  const switchedOn = store.boardFeatures(kind, id);
  const isOffered = (feature: ListFeature) =>
    experimentalOn(store.data) || !assistantFeatures.has(feature.id);

  const flip = (feature: ListFeature) => {
    removalAsked.delete(key);
    const next = store.setBoardFeature(kind, id, feature.id, !switchedOn.has(feature.id));
    // A different id means that the change replaced the board, as when a goal becomes a list.
    // `board` then no longer points at it, and the caller has to move on to `next`.
    if (next.id !== id) onMoved(next);
  };
  const ask = (featureId: string | undefined) => {
    if (featureId) removalAsked.set(key, featureId);
    else removalAsked.delete(key);
  };
  const row = (feature: ListFeature) => {
    const isOn = switchedOn.has(feature.id);
    // Empty for a feature that is off, so switching on never asks for confirmation.
    const cost = isOn ? featureRemovalCost(feature.id, kind, switchedOn) : '';
    const reason = blockedReason(feature, kind, switchedOn);
    const isAsked = cost !== '' && removalAsked.get(key) === feature.id;
    const press = () => {
      // A second press while the question is open withdraws it; only the button in the question
      // removes a feature that has a cost.
      if (cost) ask(isAsked ? undefined : feature.id);
      else flip(feature);
    };
    const box = smallCheckbox(isOn, feature.label);
    box.disabled = reason !== '';
    box.addEventListener('click', (event) => {
      // Keeps the browser from ticking the box itself. The box shows what the store holds, also
      // while the question is still unanswered.
      event.preventDefault();
      press();
    });
    const places = isOn ? settingPlaces(feature, kind) : [];
    const label = makeDiv(
      'feature-text',
      makeSpan('feature-name', feature.label),
      places.length > 0 &&
        makeSpan('feature-note', `Set ${places.length === 1 ? 'this' : 'these'} under ${inWords(places)}.`),
      reason && !isAsked && makeSpan('feature-note', reason),
    );
    // The label is a plain element that `disabled` on the box doesn't cover, so a blocked row must
    // not get this listener.
    if (!reason) label.addEventListener('click', press);
    const element = makeDiv(
      reason ? 'feature-row is-blocked' : 'feature-row',
      box,
      label,
      isAsked &&
        makeDiv(
          'feature-ask',
          cost,
          makeDiv(
            'feature-answers',
            makeButton('mini-btn is-danger', () => flip(feature), 'Take it off'),
            makeButton('mini-btn', () => ask(undefined), 'Keep it'),
          ),
        ),
    );
    // With no cost the text would end in a space, which `trim` removes.
    element.title = reason || (isOn ? `${feature.label} is on. ${cost}`.trim() : feature.blurb);
    return element;
  };
  return settingsRow('List features', makeDiv('feature-rows', listFeatures.filter(isOffered).map(row)), {
    wide: true,
    blurb:
      'What this list has. Switching one on adds what it needs and puts it on the page; switching it off removes the block, never what you wrote.',
  });
}
