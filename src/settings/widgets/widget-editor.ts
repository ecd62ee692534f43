import './widget-editor.css';
import { goHome, type PlacedWidget } from '#device/widgets/exchange.ts';
import { todayKey } from '#foundation/dates.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { selectControl, selectRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { WidgetConfig, WidgetLookFields } from '#plan/widgets/widget-config.ts';
import { buildWidgetContent } from '#plan/widgets/widget-content.ts';
import { widgetThemes } from '#plan/widgets/widget-themes.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderWidgetPreview } from './preview/widget-preview.ts';
import { type WidgetEditing, widgetSection, yesNoRow } from './widget-editing.ts';
import { widgetSections } from './widget-kinds.ts';

const textSizes = [
  { id: 'small', label: 'Small' },
  { id: 'medium', label: 'Medium' },
  { id: 'large', label: 'Large' },
] as const;

function themeRow({ config, change }: WidgetEditing<WidgetLookFields>): HTMLElement {
  const groups = [
    { label: 'Follow', choices: widgetThemes.slice(0, 2) },
    { label: 'Always', choices: widgetThemes.slice(2) },
  ];
  return settingsRow(
    'Theme',
    selectControl('Theme', config.theme, [], (theme) => change({ theme }), groups),
  );
}

function backgroundRow({ config, change }: WidgetEditing<WidgetLookFields>): HTMLElement {
  const value = makeSpan('wg-percent', `${config.opacity}%`);
  const slider = buildElement('input', {
    type: 'range',
    min: '0',
    max: '100',
    step: '5',
    value: String(config.opacity),
    'aria-label': 'Background',
    onInput: () => {
      value.textContent = `${slider.value}%`;
    },
    onChange: () => change({ opacity: Number(slider.value) }),
  });
  return settingsRow('Background', makeDiv('wg-slider', slider, value));
}

function lookSection({ plan, config, change }: WidgetEditing<WidgetConfig>): Child {
  const { kind, textSize } = config;
  return widgetSection(
    'Look',
    themeRow({ plan, config, change }),
    backgroundRow({ plan, config, change }),
    kind !== 'actions' && selectRow('Text size', textSize, textSizes, (size) => change({ textSize: size })),
    kind === 'tasks' && yesNoRow('Header', config.header, (header) => change({ header })),
  );
}

/** New values for some settings of a widget, or a function that returns them. */
export type WidgetChange = object | ((now: WidgetConfig) => object);

/** The settings of a widget, below a preview of it. Each change is stored at once. */
export function renderWidgetEditor(
  store: PlanStore,
  { id, config, w, h }: PlacedWidget,
  change: (change: WidgetChange) => Promise<void>,
): Child {
  const plan = store.data;
  const save = async () => {
    await change({});
    await goHome();
  };
  return [
    makeDiv('wg-stage', renderWidgetPreview(buildWidgetContent(plan, config, todayKey(), id), { w, h })),
    widgetSections({ plan, config, change }),
    lookSection({ plan, config, change }),
    makeDiv('wg-save', makeButton('mini-btn is-main', save, 'Save')),
  ];
}
