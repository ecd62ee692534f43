import { hueTone } from '#foundation/hue-colours.ts';
import './space-switcher.css';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeButton, makeSpan } from '#foundation/ui/element.ts';
import { openRowMenu } from '#foundation/ui/row-menu.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { currentSpace, sortedSpaces, spaceLabel } from '#plan/lists/current-space.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import { chooseSpace } from '#shell/chosen-space.ts';
import { hasScreen } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

const personalHue = 200;

function spaceColour(plan: PlanDocument, space: string): string {
  const hue = space === 'personal' ? personalHue : recordById(plan.spaces, space)?.hue;
  return hue === undefined ? 'var(--ink-faint)' : hueTone(hue, '60% 50%');
}

/** The coloured dot of a space, or of the entries "all" and "personal". */
export function spaceDot(plan: PlanDocument, space: string): HTMLElement {
  return buildElement('span', {
    class: 'space-dot',
    style: { '--dot': spaceColour(plan, space) },
    'aria-hidden': 'true',
  });
}

/** The menu for the space to which all pages are limited. `manage` opens the settings of spaces. */
export function renderSpaceSwitcher(
  store: PlanStore,
  { manage }: { manage: () => void },
): HTMLElement | null {
  const { data } = store;
  const spaces = sortedSpaces(data);
  const canManage = hasScreen('settings');
  if (!experimentalOn(data) || (spaces.length === 0 && !canManage)) return null;
  const current = currentSpace();
  const label = spaceLabel(data, current);
  const entry = (space: string, hint?: string) => ({
    label: spaceLabel(data, space),
    hint,
    on: space === current,
    run: () => chooseSpace(store, space),
  });
  const open = () => {
    openRowMenu({
      anchor: button,
      head: 'Show',
      items: [
        entry('all', 'Everything'),
        entry('personal', 'What is in no space'),
        ...spaces.map(({ id }) => entry(id)),
        ...(canManage
          ? [
              {
                label: spaces.length > 0 ? 'Manage spaces…' : '+ New space…',
                hint: 'Global Settings › Spaces',
                run: manage,
              },
            ]
          : []),
      ],
    });
  };
  const button = makeButton(
    current === 'all' ? 'space-chip' : 'space-chip is-on',
    open,
    spaceDot(data, current),
    makeSpan('space-caption', 'Space', makeSpan('space-colon', ': ')),
    makeSpan('space-name one-line', label),
  );
  button.style.setProperty('--dot', spaceColour(data, current));
  button.title =
    current === 'all'
      ? 'Showing everything. Pick a space to show only what is in it.'
      : `Showing only ${label}. Every page follows this.`;
  return button;
}
