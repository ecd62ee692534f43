import './assistant-settings.css';
import { cutText } from '#foundation/text.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import {
  assistantInstructionsMax,
  assistantNameMax,
  assistantToneOf,
  assistantTones,
  cleanAssistantName,
  replyLengthOf,
  replyLengths,
  usualInstructions,
} from '#plan/assistant/assistant-manner.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { CoachPrefs } from '#plan/document/settings-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderLinkChips } from './ref-chips.ts';

/** The field for the person's general instructions to the Assistant. */
export function renderInstructionsEditor(store: PlanStore): HTMLElement[] {
  const { instructions } = store.data.settings.coach ?? {};
  const shown = instructions ?? usualInstructions;
  const count = makeSpan('instructions-count');
  const field = buildElement('textarea', {
    class: 'cmp-input instructions-text',
    rows: 4,
    maxLength: assistantInstructionsMax,
    defaultValue: shown,
    'aria-label': 'My instructions for Assistant',
    onInput: () => tellLength(),
    onBlur() {
      const typed = cutText(field.value, assistantInstructionsMax);
      if (typed !== shown) store.updateCoach({ instructions: typed });
    },
  });
  const tellLength = () => {
    count.textContent = `${field.value.length} of ${assistantInstructionsMax} characters`;
  };
  tellLength();
  const reset = () => {
    store.batch('Reset the instructions', () => store.updateCoach({ instructions: undefined }));
    undoToast(store, 'Reset the instructions');
  };
  const resetButton = makeButton('mini-btn', reset, 'Reset to default');
  resetButton.disabled = instructions === undefined;
  return [
    settingsRow(
      'My instructions for Assistant',
      [field, makeDiv('instructions-foot wrap-row', count, resetButton)],
      {
        wide: true,
      },
    ),
  ];
}

function nameField(store: PlanStore, change: (changes: Changes<CoachPrefs>) => void): HTMLInputElement {
  const name = store.data.settings.coach?.name ?? '';
  const field = textInput('Assistant', name);
  field.maxLength = assistantNameMax;
  field.ariaLabel = "Assistant's name";
  field.addEventListener('blur', () => {
    const typed = cleanAssistantName(field.value);
    field.value = typed;
    if (typed !== name) change({ name: typed || undefined });
  });
  return field;
}

/** The settings for the name, the tone and the priorities of the Assistant. */
export function renderAssistantPersona(store: PlanStore): HTMLElement[] {
  const { coach } = store.data.settings;
  const change = (changes: Changes<CoachPrefs>) => store.updateCoach(changes);
  const focus = renderLinkChips(store, {
    kinds: ['goal', 'list', 'pillar'],
    refs: coach?.focus ? [coach.focus] : [],
    add: (ref) => store.updateCoach({ focus: ref }),
    remove: () => store.updateCoach({ focus: null }),
  });
  return [
    settingsRow("Assistant's name", nameField(store, change)),
    settingsRow(
      'Tone',
      buildSegments('Tone', assistantTones, assistantToneOf(coach), (tone) => change({ tone })),
    ),
    settingsRow(
      'Reply length',
      buildSegments('Reply length', replyLengths, replyLengthOf(coach), (length) => change({ length })),
    ),
    settingsRow(
      'Priority focus',
      [makeDiv('assistant-hint', 'What Assistant cares most about you getting done.'), focus],
      { wide: true },
    ),
  ];
}
