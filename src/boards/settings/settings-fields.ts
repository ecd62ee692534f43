import { datesOfPage, type PageSubject, pageSubject } from '#boards/header/page-subject.ts';
import { changesSoFar } from '#foundation/signals.ts';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { showsTitleDate } from '#plan/navigation/title-date.ts';
import { type ViewScope, viewDateChoices } from '#plan/pages/page-dates.ts';
import type { HeaderBarOptions } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * A field for the name of a record. The name is saved when the field is left. An empty name is ignored, and Escape
 * restores the old one.
 */
export function recordNameField(name: string, onSave: (name: string) => void): HTMLInputElement {
  let shown = name;
  const field = textInput('Name', shown);
  field.ariaLabel = 'Name';
  field.addEventListener('blur', () => {
    const typed = field.value.trim();
    const changes = changesSoFar();
    if (typed && typed !== shown) onSave(typed);
    if (changesSoFar() !== changes) shown = typed;
    // Shows the old name again if the new one was refused. The field isn't always redrawn by then, because the person
    // may already be writing in another one.
    afterPointerUp(() => {
      field.value = shown;
    });
  });
  field.addEventListener('keydown', (event) => {
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    // The window around the field must not handle the key as well.
    event.stopPropagation();
    if (event.key === 'Escape') field.value = shown;
    field.blur();
  });
  return field;
}

/** The setting for the dates that a page or view shows. */
export function viewDatesRow(scope: ViewScope | null, onPick: (scope: ViewScope | '') => void): HTMLElement {
  return settingsRow('Dates', selectControl('Dates', scope ?? '', viewDateChoices, onPick), {
    blurb: 'What this view shows. Calendars and lists set to "This view\'s dates" follow it.',
  });
}

/** The setting for whether the date shows beside the title of a page or view. */
export function titleDateRow(store: PlanStore, key: string): HTMLElement {
  const label = "Today's date in the title";
  const on = showsTitleDate(store.data.settings, key);
  const flip = () => store.updateSettings({ titleDate: { ...store.data.settings.titleDate, [key]: !on } });
  return settingsRow(label, buildSwitchSelect({ label, on, flip }), {
    blurb: 'Shows the date beside the name, like "Today - Thursday Nov 12th".',
  });
}

/** The button that copies a page or view to a new view and opens it. */
export function makeCopyRow(options: HeaderBarOptions & { subject: PageSubject }): HTMLElement {
  const { store, target, go, subject: shown } = options;
  const copy = () => {
    const stored = pageSubject(options);
    // If another device has deleted the view meanwhile, what is shown is copied.
    const subject = shown.view && !stored.view ? shown : stored;
    const { view: board, name } = subject;
    const dates = datesOfPage(options, subject) ?? undefined;
    go('views', store.duplicateAsView({ board, target }, `${name} copy`, dates).id);
  };
  return settingsRow('Make a copy', makeButton('mini-btn', copy, 'Make a copy'), {
    blurb: 'A view of your own that starts the same. Change it any way you like.',
  });
}
