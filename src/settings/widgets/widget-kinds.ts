import type { Child } from '#foundation/ui/element.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { tasksWidgetTitle } from '#plan/widgets/task-source.ts';
import type { NoteWidgetFields, WidgetConfigOf, WidgetKind } from '#plan/widgets/widget-config.ts';
import { noteChoices, widgetNote } from '#plan/widgets/widget-notes.ts';
import { actionsSections, barLayouts } from './actions-sections.ts';
import { calendarSections, calendarViews, daysSections } from './days-sections.ts';
import { tasksSections } from './tasks-sections.ts';
import { type WidgetEditing, widgetSection } from './widget-editing.ts';

/** The settings of one kind of widget. */
interface WidgetKindSettings<Kind extends WidgetKind> {
  /** A short text about the current choices. */
  summary(plan: PlanDocument, config: WidgetConfigOf<Kind>): string;
  sections(editing: WidgetEditing<WidgetConfigOf<Kind>>): Child;
}

const labelOf = <Id extends string>(choices: readonly { id: Id; label: string }[], id: Id): string =>
  choices.find((choice) => choice.id === id)?.label ?? '';

function noteSections({ plan, config, change }: WidgetEditing<NoteWidgetFields>): Child {
  const { pinned, rest } = noteChoices(plan);
  const groups = [
    { label: 'Priority Pin', choices: pinned },
    { label: 'Notes', choices: rest },
  ];
  const pick = (noteId: string) => change({ noteId });
  const menu = selectControl('Note', config.noteId, [{ id: '', label: 'Latest' }], pick, groups);
  return widgetSection('Shows', settingsRow('Note', menu));
}

const kinds: { readonly [Kind in WidgetKind]: WidgetKindSettings<Kind> } = {
  calendar: {
    summary: (_plan, { view }) => labelOf(calendarViews, view),
    sections: calendarSections,
  },
  schedule: {
    summary: () => 'One day',
    sections: (editing) => daysSections(editing, false),
  },
  weekgrid: {
    summary: () => 'Seven days',
    sections: (editing) => daysSections(editing, true),
  },
  tasks: {
    summary: (plan, { source }) => tasksWidgetTitle(plan, source),
    sections: tasksSections,
  },
  actions: {
    summary: (_plan, { layout }) => labelOf(barLayouts, layout),
    sections: actionsSections,
  },
  note: {
    summary: (plan, config) => widgetNote(plan, config)?.title.trim() || 'Note',
    sections: noteSections,
  },
};

/** A short text about the settings of a widget. */
export function widgetSummary<Kind extends WidgetKind>(
  plan: PlanDocument,
  { config }: { readonly config: WidgetConfigOf<Kind> },
): string {
  const kind: WidgetKindSettings<Kind> = kinds[config.kind];
  return kind.summary(plan, config);
}

/** The settings of a widget, depending on its kind. */
export function widgetSections<Kind extends WidgetKind>(editing: WidgetEditing<WidgetConfigOf<Kind>>): Child {
  const kind: WidgetKindSettings<Kind> = kinds[editing.config.kind];
  return kind.sections(editing);
}
