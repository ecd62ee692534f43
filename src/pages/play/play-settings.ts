import './play-settings.css';
import { hueColor } from '#foundation/hue-colours.ts';
import { huePicker } from '#foundation/ui/colours.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { ownSignal } from '#foundation/ui/parts.ts';
import { selectRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { pillarHue } from '#plan/goals/pillar-colours.ts';
import { sortedPillars } from '#plan/goals/pillars.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { activeGoalsByOrder } from '#plan/play/climb.ts';
import { boardHue, type PlayGroupOverride, playGroupOverrides } from '#plan/play/play-groups.ts';

/** Changes the given settings of a block and leaves the others. */
type ChangeConfig = (patch: BlockConfig) => void;

interface PlayGroup {
  id: string;
  name: string;
  hue: number;
}

/** The hue of items that belong to no list or pillar. */
const plainHue = 190;

const periods = [
  { id: 'week', label: 'Every week' },
  { id: 'day', label: 'Every day' },
] as const;
const groupings = [
  { id: 'board', label: 'List' },
  { id: 'pillar', label: 'Pillar' },
] as const;
const pastChoices = [
  { id: 'yes', label: 'Show' },
  { id: 'no', label: 'Hide' },
] as const;
const themes = [
  { id: 'auto', label: 'Follow the app' },
  { id: 'light', label: 'Light' },
  { id: 'blue', label: 'Blue' },
  { id: 'dark', label: 'Dark' },
] as const;

function groupsOf(plan: PlanDocument, byPillar: boolean): PlayGroup[] {
  if (!byPillar) {
    const boards = listBoards(plan).map(({ id, name }) => ({
      id,
      name,
      hue: boardHue(plan, id) ?? plainHue,
    }));
    return [...boards, { id: 'none', name: 'No list', hue: plainHue }];
  }
  const pillars = sortedPillars(plan)
    .filter(({ missing }) => !missing)
    .map((pillar) => ({ id: pillar.id, name: pillar.name, hue: pillarHue(plan, pillar) }));
  return [...pillars, { id: 'none', name: 'No pillar', hue: plainHue }];
}

function groupRow(
  { id, name, hue }: PlayGroup,
  chosen: PlayGroupOverride,
  change: (next: PlayGroupOverride) => void,
): HTMLElement {
  const { hue: ownHue, off } = chosen;
  const box = buildElement('input', {
    type: 'checkbox',
    checked: !off,
    title: 'Makes blocks',
    onChange: () =>
      change({ ...(ownHue !== undefined && { hue: ownHue }), ...(!box.checked && { off: true }) }),
  });
  const isPicking = ownSignal(`colour ${id}`, false);
  const picker = () =>
    makeDiv(
      'play-group-pick',
      huePicker({
        value: ownHue,
        inherit: 'Its own',
        onPick: (picked) => change({ ...(off && { off }), ...(picked !== null && { hue: picked }) }),
      }),
    );
  const dot = makeButton(
    'icon-btn play-group-dot',
    () => {
      isPicking.value = !isPicking.value;
    },
    buildElement('span', { style: { '--dot': hueColor(ownHue ?? hue) } }),
  );
  dot.title = 'Color';
  dot.ariaLabel = `Color of ${name}`;
  dot.ariaExpanded = String(isPicking.value);
  return makeDiv(
    off ? 'play-group is-off' : 'play-group',
    buildElement('label', { class: 'play-group-name' }, box, makeSpan('', name)),
    dot,
    isPicking.value && picker(),
  );
}

/** The setting that gives lists or pillars their own colours, or leaves them out. */
export function playGroupSettings(plan: PlanDocument, block: Block, onChange: ChangeConfig): HTMLElement {
  const byPillar = block.config.by === 'pillar';
  const overrides = playGroupOverrides(block);
  const rows = groupsOf(plan, byPillar).map((group) =>
    groupRow(group, overrides[group.id] ?? {}, (next) => {
      const { [group.id]: _, ...others } = overrides;
      onChange({ groups: Object.keys(next).length ? { ...others, [group.id]: next } : others });
    }),
  );
  return settingsRow(byPillar ? 'Pillars' : 'Lists', makeDiv('play-groups', rows), { wide: true });
}

/** The settings of a play block. */
export function playBlockSettings(plan: PlanDocument, block: Block, onChange: ChangeConfig): HTMLElement[] {
  const { theme, period, by, past, goalId } = block.config;
  const shownTheme = themes.find(({ id }) => id === theme)?.id ?? 'auto';
  const themeRow = selectRow('Theme', shownTheme, themes, (picked) => onChange({ theme: picked }));
  if (block.kind === 'mountain') {
    const goals = activeGoalsByOrder(plan).map(({ id, outcome, title }) => ({ id, label: outcome || title }));
    const shown = String(goalId ?? goals[0]?.id ?? '');
    return [selectRow('Goal', shown, goals, (picked) => onChange({ goalId: picked })), themeRow];
  }
  return [
    selectRow('Starts over', period === 'day' ? 'day' : 'week', periods, (id) => onChange({ period: id })),
    selectRow('Group by', by === 'pillar' ? 'pillar' : 'board', groupings, (id) => onChange({ by: id })),
    selectRow('Past weeks', past === false ? 'no' : 'yes', pastChoices, (id) =>
      onChange({ past: id === 'yes' }),
    ),
    themeRow,
    playGroupSettings(plan, block, onChange),
  ];
}
