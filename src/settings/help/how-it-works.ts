/*
 * Draws a short explanation of the application as three numbered steps, each with an icon and the
 * pages that belong to it. The content lies in `steps`, and `renderHowItWorks` only turns it into
 * elements. It doesn't check whether the pages exist: a caller asks `hasAllSteps` first, as the
 * feedback sheet does.
 */
import './how-it-works.css';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, type IconName, iconPaths } from '#foundation/ui/icons.ts';
import { hasScreen } from '#shell/page-builders.ts';

interface Step {
  /**
   * Shown as the title, and in lower case also part of the class: "Design" gives `is-design`.
   * Renaming a step therefore changes what its styles have to match.
   */
  readonly name: string;
  readonly icon: IconName;
  /** The pages of the step, each with a short explanation. */
  readonly lines: Readonly<Record<string, string>>;
}

/**
 * The order counts, because the steps become the items of an ordered list. The keys of `lines` are
 * labels for the reader, not ids of pages, and are drawn in the order in which they are written.
 */
const steps: readonly Step[] = [
  {
    name: 'Design',
    icon: 'design',
    lines: {
      Pillars: 'Look at where you are, one area of life at a time.',
      'Vision board': 'Say where you want to go: visions, active goals, someday goals.',
    },
  },
  {
    name: 'Plan',
    icon: 'review',
    lines: {
      'Plan today': 'Pick what matters today and give tasks a time.',
      'Clean up tasks': 'Decide what is late or has no date.',
    },
  },
  {
    name: 'Do',
    icon: 'check',
    lines: {
      'Lists & views': 'Track your tasks, habits and events, pointed at a pillar or a goal.',
      'Priority matrix': 'Make sure you are working on what matters.',
      Calendar: 'See when it all happens.',
    },
  },
];

/** Whether all pages that the explanation mentions exist. */
export const hasAllSteps = (): boolean => ['vision', 'planner', 'matrix'].every(hasScreen);

/** Explains in three steps how the parts of the application work together. */
export function renderHowItWorks(): HTMLElement {
  return buildElement(
    'section',
    { class: 'how' },
    buildElement('h3', null, 'How Orvane works'),
    buildElement(
      'ol',
      null,
      steps.map(({ name, icon, lines }) =>
        buildElement(
          'li',
          { class: `how-step is-${name.toLowerCase()}` },
          makeDiv('how-name', buildIcon(iconPaths[icon], 16), name),
          Object.entries(lines).map(([page, use]) =>
            buildElement('p', null, buildElement('strong', null, page), makeSpan('', use)),
          ),
        ),
      ),
    ),
    buildElement('p', null, '↺ Then back to Plan each day, and each season as your life changes.'),
    buildElement(
      'p',
      { class: 'how-note' },
      buildElement('strong', null, 'Start anywhere. '),
      'Just need a to-do list and a calendar? Use Do and nothing else. Plan is there when you want it.',
    ),
  );
}
