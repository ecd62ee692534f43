import { listWidgets, type PlacedWidget, saveWidgetConfig } from '#device/widgets/exchange.ts';
import { Signal } from '#foundation/signals.ts';
import type { Child } from '#foundation/ui/element.ts';
import { type WidgetConfig, widgetKindNames, widgetKinds } from '#plan/widgets/widget-config.ts';
import { foldButton } from '#settings/fold-button.ts';
import { cardBlurb, settingsCard } from '#settings/settings-card.ts';
import type { SettingsContext } from '#settings/settings-groups.ts';
import { openWidget } from './open-widget.ts';
import { renderWidgetEditor, type WidgetChange } from './widget-editor.ts';
import { widgetSummary } from './widget-kinds.ts';

/** The widgets on this phone, as they were last read or changed. Undefined until the phone has answered. */
const placed = new Signal<readonly PlacedWidget[] | undefined>(undefined);

/** Resolves when all changes are stored on the phone. */
let stored: Promise<void> = Promise.resolve();

/** Reads the widgets from the phone. */
async function readWidgets(): Promise<void> {
  const shown = placed.value;
  const changes = stored;
  await changes;
  // A newer phone app may have kinds of widgets that this version doesn't know.
  const found = (await listWidgets()).filter(({ kind }) => widgetKinds.includes(kind));
  // Changes that were made in the meantime are newer than this answer.
  if (changes !== stored || JSON.stringify(found) === JSON.stringify(shown)) return;
  placed.value = found;
}

/** Changes a widget. Resolves when that is stored on the phone. */
function changeWidget({ store }: SettingsContext, id: number, change: WidgetChange): Promise<void> {
  const widget = placed.value?.find((each) => each.id === id);
  if (!widget) return stored;
  const changes = typeof change === 'function' ? change(widget.config) : change;
  const config = { ...widget.config, ...changes } as WidgetConfig;
  placed.value = placed.value?.map((each) => (each === widget ? { ...widget, config } : each));
  const saving = saveWidgetConfig(store, id, config);
  stored = stored.then(() => saving);
  return stored;
}

/** The widget whose settings are open. If there is only one widget, it is open by default. */
function openAmong(widgets: readonly PlacedWidget[]): PlacedWidget | undefined {
  const chosen = openWidget.value;
  const found = widgets.find(({ id }) => id === chosen);
  return found ?? (chosen !== null && widgets.length === 1 ? widgets[0] : undefined);
}

/** The list of widgets on this phone, with the settings of the open one. */
export function renderWidgetSettings(context: SettingsContext): Child {
  const { store } = context;
  void readWidgets();
  const widgets = placed.value;
  if (widgets?.length === 0) return settingsCard(cardBlurb('No widgets on this phone'));
  const open = widgets && openAmong(widgets);
  return widgets?.map((widget) => {
    const isOpen = widget === open;
    const flip = () => {
      openWidget.value = isOpen ? null : widget.id;
    };
    return [
      foldButton(widgetKindNames[widget.kind], widgetSummary(store.data, widget), isOpen, flip),
      isOpen && renderWidgetEditor(store, widget, (change) => changeWidget(context, widget.id, change)),
    ];
  });
}
