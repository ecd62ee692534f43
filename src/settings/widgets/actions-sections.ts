import './actions-sections.css';
import { type Child, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon } from '#foundation/ui/icons.ts';
import { orderArrows } from '#foundation/ui/order-arrows.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { selectControl, selectRow } from '#foundation/ui/setting-rows.ts';
import {
  resolveWidgetAction,
  widgetActionGroups,
  widgetActionOptions,
  widgetActions,
} from '#plan/widgets/widget-actions.ts';
import type { ActionsWidgetFields } from '#plan/widgets/widget-config.ts';
import { looseOnCard } from '#settings/settings-card.ts';
import { stepPast } from '#settings/tabs/order-rows.ts';
import { type WidgetEditing, widgetSection, yesNoRow } from './widget-editing.ts';
import { widgetIconPaths } from './widget-icons.ts';

type Editing = WidgetEditing<ActionsWidgetFields>;

/** The layouts of a bar with buttons. */
export const barLayouts = [
  { id: 'buttons', label: 'Buttons' },
  { id: 'line', label: 'Task line + buttons' },
] as const;

/** The rows for the buttons of the bar. A button is hidden while its list or page doesn't exist. */
function buttonRows({ plan, config, change }: Editing): HTMLElement[] {
  const shown = config.actions.flatMap((id) => {
    const button = resolveWidgetAction(plan, id);
    return button ? [{ id, ...button }] : [];
  });
  return shown.map(({ id, icon, label }, at) => {
    const move = (step: 1 | -1) => {
      change(({ actions }) => {
        const moved = stepPast(
          actions.map((each) => ({ id: each })),
          id,
          step,
          shown,
        );
        return moved ? { actions: moved.map((button) => button.id) } : {};
      });
    };
    const removeIt = () => change(({ actions }) => ({ actions: actions.filter((each) => each !== id) }));
    const remove = removeButton(`Remove ${label}`, removeIt, { className: 'mini-btn', face: 'Remove' });
    return makeDiv(
      'wg-button-row',
      buildIcon(widgetIconPaths[icon], 18),
      makeSpan('wg-button-name', label),
      orderArrows(label, at, shown.length, move),
      remove,
    );
  });
}

function addMenu({ plan, config, change }: Editing): HTMLElement {
  const groups = [
    ...(['Create', 'Open'] as const).map((label) => ({
      label,
      choices: widgetActions.filter(({ id, group }) => group === label && resolveWidgetAction(plan, id)),
    })),
    ...widgetActionGroups.map(({ prefix, label }) => ({ label, choices: widgetActionOptions(plan, prefix) })),
  ].map(({ label, choices }) => ({
    label,
    choices: choices.filter(({ id }) => !config.actions.includes(id)),
  }));
  const add = (id: string) => {
    if (id) change(({ actions }) => ({ actions: [...actions, id] }));
  };
  return selectControl('Add a button', '', [{ id: '', label: '+ Add a button' }], add, groups);
}

/** The settings of a bar with buttons. */
export function actionsSections(editing: Editing): Child {
  const { config, change } = editing;
  return [
    widgetSection(
      'Style',
      selectRow('Layout', config.layout, barLayouts, (layout) => change({ layout })),
      config.layout === 'buttons' && yesNoRow('Labels', config.labels, (labels) => change({ labels })),
    ),
    widgetSection('Buttons', buttonRows(editing), looseOnCard(addMenu(editing))),
  ];
}
