import './page-help.css';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon } from '#foundation/ui/icons.ts';
import { openSheet } from '#foundation/ui/sheet.ts';

interface PageHelp {
  readonly title: string;
  readonly lines: readonly string[];
}

/** The explanations of pages, by page id. Pages that need none are missing. */
export const pageHelpTexts: ReadonlyMap<string, PageHelp> = new Map([
  [
    'planhome',
    {
      title: 'Plan',
      lines: [
        'Every planning job in one place, grouped by when you do it: Day, Week and Life.',
        'Each button shows where things stand. Tap one to start.',
        'A good rhythm: Plan today in the morning, Review my day in the evening, Plan the week once a week.',
      ],
    },
  ],
  [
    'pillars',
    {
      title: 'Pillars',
      lines: [
        'Pillars are the big areas of your life, like work, health and home.',
        'Rate how each one feels, and open one to see its goals, lists and notes.',
      ],
    },
  ],
  [
    'balance',
    {
      title: 'Balance',
      lines: [
        'Time is what you finished, calendar time that happened, and time you logged, by pillar.',
        'Log it adds time that was never on the plan, like a movie night with the kids.',
        'Pillar audit lists calendars, lists and tasks with no pillar. Pick one to put it in.',
        'Activity is what happened: done, missed, moved and deleted.',
      ],
    },
  ],
  [
    'vision',
    {
      title: 'Vision board',
      lines: [
        'Your visions and goals, as pictures.',
        'Organize them by pillar, or in custom columns you group your own way.',
        'Click a vision or goal to edit it. Drag it to move it.',
      ],
    },
  ],
  [
    'matrix',
    {
      title: 'Priority matrix',
      lines: [
        'Sort what matters against when it matters.',
        'Goals are placed by stage and timing; tasks by impact and how soon they are due.',
        'Press a dot to open its goal or task.',
      ],
    },
  ],
  [
    'reviewnow',
    {
      title: 'Clean up tasks',
      lines: [
        'Go through loose tasks one at a time: overdue, undated and Someday.',
        'For each one, pick a day, mark it done, delete it, or skip it.',
        'Show chooses which kind you go through.',
      ],
    },
  ],
  [
    'belt',
    {
      title: 'Priority Belt',
      lines: [
        'Your open tasks ride toward you: nearer is due sooner, no date waits at the far end.',
        'Taller blocks are higher impact, each impact on its own row; color is the pillar; ones with a Priority Pin shine.',
        'Drag a block along the belt to change its date, across to change its impact, or into Done, Someday or the wastebasket.',
      ],
    },
  ],
  [
    'habitreview',
    {
      title: 'Habit review',
      lines: [
        'How your habits went over the last four weeks.',
        'Needs a look lists the ones slipping, with options to make them easier to keep.',
        'The grid shows every day: done, covered, skipped or not done.',
      ],
    },
  ],
  [
    'planner',
    {
      title: 'Planner',
      lines: [
        'Today, Tomorrow, Week and Month, each in three columns: Calendar, Planned tasks and Potential tasks.',
        'Potential tasks has tabs: Left over, Overdue, Goals, Suggested and Clean up. Move one onto the day, or drag it.',
        'Planned tasks shows All or Priority Pin. Week shows its days as Grid, Row or Column. Finish marks it planned.',
      ],
    },
  ],
  [
    'dailyplan',
    {
      title: 'Plan today',
      lines: [
        'Lay out your day on the clock.',
        'Drag a task onto the time line to give it a time. Priority Pin holds what matters most today.',
        'Auto-schedule gives your untimed tasks a time on the calendar; Remove from calendar takes the times off.',
      ],
    },
  ],
  [
    'week',
    {
      title: 'The week',
      lines: [
        'Your week at a glance: notes, what is overdue, each day, and what is due.',
        'Drag a task onto a day or a time to schedule it.',
        '‹ and › move between weeks.',
      ],
    },
  ],
]);

const sheetKind = 'help-sheet-back';
const buttonLabel = 'How this page works';

/** The light bulb icon of the help button. */
export function helpBulbIcon(): SVGSVGElement {
  const icon = buildIcon('M9 17.5h6M10 21h4M9 17.5c0-2.6-3-3.6-3-7.5a6 6 0 0 1 12 0c0 3.9-3 4.9-3 7.5');
  icon.setAttribute('stroke-width', '1.8');
  return icon;
}

export function hasPageHelp(page: string): boolean {
  return pageHelpTexts.has(page);
}

/** Opens the sheet that explains a page. */
export function openPageHelp(page: string): void {
  const help = pageHelpTexts.get(page);
  if (!help) return;
  const done = makeButton('mini-btn', () => close(), 'Close');
  const close = openSheet({
    kind: sheetKind,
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

/** Adds the help button beside the title of a page. */
export function addPageHelpButton(page: string, screen: HTMLElement): void {
  const title = screen.querySelector('.page-title, .bbar-title, .cal-title');
  if (!title || !hasPageHelp(page) || screen.querySelector('.page-help-btn')) return;
  const button = makeButton('icon-btn page-help-btn', () => openPageHelp(page), helpBulbIcon());
  button.ariaLabel = buttonLabel;
  button.dataset.tip = buttonLabel;
  // The accessible name of the heading must not include the button.
  title.ariaLabel ??= title.textContent;
  title.append(button);
}
