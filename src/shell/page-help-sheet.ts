import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import { type HelpedPage, helpBulbIcon, pageHelpKind } from './helped-pages.ts';

interface PageHelp {
  readonly title: string;
  readonly lines: readonly string[];
}

/** The explanations of pages, by page id. */
const pageHelpTexts: Readonly<Record<HelpedPage, PageHelp>> = {
  planhome: {
    title: 'Plan',
    lines: [
      'Every planning job in one place, grouped by when you do it: Day, Week and Life.',
      'Tap a button to start.',
      'A good rhythm: Plan today in the morning, Review my day in the evening, Plan the week once a week.',
    ],
  },
  pillars: {
    title: 'Pillars',
    lines: [
      'Pillars are the big areas of your life, like work, health and home.',
      'Rate how each one feels, and open one to see its goals, lists and notes.',
    ],
  },
  balance: {
    title: 'Balance',
    lines: [
      'Time is what you finished, calendar time that happened, and time you logged, by pillar.',
      'Log it adds time that was never on the plan, like a movie night with the kids.',
      'Pillar audit lists calendars, lists and tasks with no pillar. Pick one to put it in.',
      'Activity is what happened: done, missed, moved and deleted.',
    ],
  },
  vision: {
    title: 'Vision board',
    lines: [
      'Your visions and goals, as pictures.',
      'Organize them by pillar, or in custom columns you group your own way.',
      'Click a vision or goal to edit it. Drag it to move it.',
    ],
  },
  matrix: {
    title: 'Priority matrix',
    lines: [
      'Sort what matters against when it matters.',
      'Goals are placed by stage and timing; tasks by impact and how soon they are due.',
      'Press anything to open it, and change it there.',
    ],
  },
  reviewnow: {
    title: 'Clean up tasks',
    lines: [
      'Go through loose tasks one at a time: overdue, undated and Someday.',
      'For each one, pick a day, mark it done, delete it, or skip it.',
      'Show chooses which kind you go through.',
    ],
  },
  belt: {
    title: 'Priority Belt',
    lines: [
      'Your open tasks ride toward you: nearer is due sooner, no date waits at the far end.',
      'Taller blocks are higher impact, each impact on its own row; color is the pillar; ones with a Priority Pin shine.',
      'Drag a block along the belt to change its date, across to change its impact, or into the Someday crate.',
    ],
  },
  habitreview: {
    title: 'Habit review',
    lines: [
      'How your habits went over the last four weeks.',
      'Needs a look lists the ones slipping, with options to make them easier to keep.',
      'The grid shows every day: done, covered, skipped or not done.',
    ],
  },
  planner: {
    title: 'Planner',
    lines: [
      'Today, Tomorrow, Week and Month, each in three columns: Calendar, Planned tasks and Potential tasks.',
      'Potential tasks has tabs: Left over, Overdue, Goals, Suggested and Clean up. Move one onto the day, or drag it.',
      'Planned tasks shows All or Priority Pin. Week shows its days as Grid, Row or Column. Finish marks it planned.',
    ],
  },
  dailyplan: {
    title: 'Plan today',
    lines: [
      'Lay out your day on the clock.',
      'Drag a task onto the time line to give it a time. Priority Pin holds what matters most today.',
      'Auto-schedule gives your untimed tasks a time on the calendar; Remove from calendar takes the times off.',
    ],
  },
  week: {
    title: 'The week',
    lines: [
      'Your week at a glance: notes, what is overdue, each day, and what is due.',
      'Drag a task onto a day or a time to schedule it.',
      '‹ and › move between weeks.',
    ],
  },
};

/** Opens the sheet that explains a page. */
export function openHelpSheet(page: HelpedPage): void {
  const help = pageHelpTexts[page];
  const done = makeButton('mini-btn', () => close(), 'Close');
  const close = openSheet({
    kind: pageHelpKind,
    head: buildElement('h2', { class: 'help-sheet-title' }, helpBulbIcon(), help.title),
    body: [
      buildElement(
        'ul',
        { class: 'help-sheet-lines' },
        help.lines.map((line) => buildElement('li', null, line)),
      ),
      makeDiv('key-sheet-foot', done),
    ],
    focus: done,
  });
}
