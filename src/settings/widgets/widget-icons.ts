import { iconPaths } from '#foundation/ui/icons.ts';
import type { WidgetIcon } from '#plan/widgets/widget-actions.ts';

/** The icons of a widget's buttons in the settings. The phone has its own icons with the same names. */
export const widgetIconPaths: Readonly<Record<WidgetIcon, string>> = {
  task: iconPaths.task,
  event: `${iconPaths.today}M12 12.5v5M9.5 15h5`,
  note: iconPaths.note,
  sketch: iconPaths.pencil,
  habit: iconPaths.spark,
  goal: iconPaths.goals,
  plan: iconPaths.planToday,
  today: `${iconPaths.today}M8.5 14.5h2.5v2.5H8.5z`,
  week: iconPaths.planWeek,
  calendar: iconPaths.today,
  tasks: iconPaths.check,
  notes: iconPaths.tabNotes,
  inbox: iconPaths.inbox,
  find: iconPaths.search,
  vision: iconPaths.image,
  pillars: iconPaths.pillars,
  list: iconPaths.rows,
  view: iconPaths.arrange,
  notebook: iconPaths.book,
  tag: 'M3.5 4.5v7.6l8 8a1.5 1.5 0 0 0 2.1 0l6-6a1.5 1.5 0 0 0 0-2.1l-8-8H4.5a1 1 0 0 0-1 1zM8 8.5h.01',
};
