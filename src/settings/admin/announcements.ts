import './announcements.css';
import { deviceTimeZone } from '#foundation/dates.ts';
import { noteRead } from '#foundation/reads.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { smallCheckbox, textInput } from '#foundation/ui/fields.ts';
import { follow } from '#foundation/ui/following.ts';
import { part } from '#foundation/ui/parts.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import {
  type Announcement,
  type AnnouncementChannels,
  audienceText,
  channelChoices,
  checkAnnouncement,
  longestMessage,
  longestTitle,
  momentText,
  sendMoment,
  whenText,
} from './announcement.ts';
import {
  cancelAnnouncement,
  chooseAudience,
  countReach,
  type DeskContext,
  desk,
  deskChanges,
  draftChanges,
  loadSent,
  type ReachCount,
  reachReport,
  say,
  sendToAll,
  sendToMe,
  sentReport,
  write,
  writeAnew,
  writeNew,
} from './announcement-desk.ts';
import { figureTable, formatCount, percentOf, titledCard } from './figures.ts';

function labelled(label: string, control: HTMLElement): HTMLElement {
  control.ariaLabel = label;
  return buildElement('label', { class: 'ann-field' }, makeSpan('adm-label', label), control);
}

/** The fields of the draft. Nothing is drawn anew while somebody writes in them. */
function composeCard(): HTMLElement {
  noteRead(draftChanges);
  const { draft } = desk;
  const title = textInput('New: widget themes', draft.title);
  title.maxLength = longestTitle;
  const body = buildElement('textarea', {
    class: 'cmp-input',
    rows: 4,
    placeholder: 'What changed, in a sentence or two.',
    maxLength: longestMessage,
    value: draft.body,
  });
  const link = textInput('https://orvane.example/new (optional)', draft.link);
  const fields = { title, body, link };
  for (const key of ['title', 'body', 'link'] as const) {
    fields[key].addEventListener('input', () => write(draft, key, fields[key].value));
  }
  return titledCard(
    draft.id ? 'Change the announcement' : 'New announcement',
    labelled('Title', title),
    labelled('Message', body),
    labelled('Link (optional)', link),
  );
}

/** How many go out by each of the chosen ways. */
function waysText({ match, phone, email, optout }: ReachCount, channels: AnnouncementChannels): string {
  const refused = optout > 0 ? ` (${formatCount(optout)} turned product emails off)` : '';
  return [
    ...(channels === 'email'
      ? []
      : [`in app ${formatCount(match)}`, `phone notification ${formatCount(phone)}`]),
    ...(channels === 'app' ? [] : [`email ${formatCount(email)}${refused}`]),
  ].join(' · ');
}

function reach(): Child {
  const { reply, error } = reachReport;
  if (error) return buildElement('p', { class: 'ann-problem', role: 'alert' }, error);
  if (!reply) return makeDiv('adm-about', 'Counting…');
  const { match, total } = reply;
  return [
    makeDiv(
      'ann-reach',
      makeSpan('adm-value', formatCount(match)),
      makeSpan('adm-about', `of ${formatCount(total)} accounts will get this`),
    ),
    buildElement('div', { class: 'adm-meter', style: { '--part': `${percentOf(match, total)}%` } }),
    makeDiv('adm-about', waysText(reply, desk.draft.channels)),
  ];
}

function audienceCard(context: DeskContext): HTMLElement {
  noteRead(deskChanges);
  countReach(context);
  const { audience } = desk;
  const choose = (change: Partial<typeof audience>) => {
    chooseAudience({ ...audience, ...change });
    context.follow();
  };
  return titledCard(
    'Who gets it',
    makeDiv('adm-about', 'Filters combine: an account must match every row'),
    makeDiv(
      'ann-row',
      makeSpan('adm-label', 'Activity'),
      buildSegments(
        'Activity',
        [
          { id: 'all', label: 'All' },
          { id: 'active', label: 'Active, last 90 days' },
          { id: 'inactive', label: 'Inactive, 90+ days' },
        ],
        audience.activity,
        (activity) => choose({ activity }),
      ),
    ),
    makeDiv(
      'ann-row',
      makeSpan('adm-label', 'Test features'),
      buildSegments(
        'Test features',
        [
          { id: 'any', label: 'Any' },
          { id: 'on', label: 'On' },
          { id: 'off', label: 'Off' },
        ],
        audience.test,
        (test) => choose({ test }),
      ),
    ),
    reach(),
  );
}

const verb = () => (desk.draft.when === 'later' ? 'Schedule' : 'Send');

/** How it reaches people, and how many. */
function howText({ phone, email }: ReachCount): string {
  const ways = {
    app: `as an in-app notice and a phone notification (${phone})`,
    email: `as an email (${email})`,
    both: `as an in-app notice, a phone notification (${phone}) and an email (${email})`,
  };
  return ways[desk.draft.channels];
}

/** Asks once more before many people are written to: only whoever has seen it for themselves can go on. */
function confirmSending(context: DeskContext, count: ReachCount): void {
  const { draft, audience } = desk;
  const when = draft.when === 'later' ? `on ${momentText(sendMoment(draft))}` : 'now';
  const label = 'I sent it to myself and checked it';
  const tick = smallCheckbox(false, label);
  const go = makeButton(
    'mini-btn is-main',
    () => {
      close();
      void sendToAll(context);
    },
    `${verb()} for ${formatCount(count.match)} accounts`,
  );
  go.disabled = true;
  tick.addEventListener('change', () => {
    go.disabled = !tick.checked;
  });
  const close = openSheet({
    kind: 'ann-back',
    head: buildElement('h2', null, `Send to ${formatCount(count.match)} accounts?`),
    body: [
      buildElement(
        'p',
        null,
        `"${draft.title.trim()}" goes out ${when} ${howText(count)}. ${audienceText(audience)}.`,
      ),
      buildElement('label', { class: 'ann-tick' }, tick, label),
      makeDiv(
        'key-sheet-foot',
        makeButton('mini-btn', () => close(), 'Back'),
        go,
      ),
    ],
  });
}

/** Looks whether everything is as it should be, and asks. */
function askToSend(context: DeskContext): void {
  const { draft } = desk;
  const count = reachReport.reply;
  const problem =
    checkAnnouncement(draft) ??
    (draft.when === 'later' && !(sendMoment(draft) > new Date())
      ? 'Pick a time that hasn’t passed.'
      : undefined);
  const mayAsk = !problem && count !== undefined && count.match > 0;
  // Before the button is drawn anew, so that it has the focus back afterwards.
  if (mayAsk) confirmSending(context, count);
  say(mayAsk ? '' : (problem ?? 'No accounts match these filters.'), true);
  context.follow();
}

function askToTry(context: DeskContext): void {
  const problem = checkAnnouncement(desk.draft);
  if (problem) say(problem, true);
  else void sendToMe(context);
  context.follow();
}

function timeFields(changed: () => void): HTMLElement {
  const { draft } = desk;
  const field = (key: 'date' | 'time', label: string) => {
    const input = buildElement('input', {
      class: 'cmp-input',
      type: key,
      value: draft[key],
      'aria-label': label,
    });
    input.addEventListener('change', () => {
      draft[key] = input.value;
      changed();
    });
    return input;
  };
  return makeDiv(
    'ann-row',
    field('date', 'Day'),
    field('time', 'Time'),
    makeSpan('adm-about', (deviceTimeZone() || 'your time zone').replaceAll('_', ' ')),
  );
}

function sendCard(context: DeskContext): HTMLElement {
  noteRead(deskChanges);
  const { draft, note, isBusy } = desk;
  const changed = () => {
    deskChanges.note();
    context.follow();
  };
  const stopEditing = () => {
    writeNew();
    say('');
    context.follow();
  };
  const count = reachReport.reply;
  const main = makeButton(
    'mini-btn is-main',
    () => askToSend(context),
    `${verb()} for ${count ? formatCount(count.match) : '…'} accounts…`,
  );
  const trial = makeButton('mini-btn', () => askToTry(context), 'Send to me first');
  main.disabled = trial.disabled = isBusy;
  return titledCard(
    'Sending',
    makeDiv(
      'ann-row',
      makeSpan('adm-label', 'Send as'),
      buildSegments('Send as', channelChoices, draft.channels, (channels) => {
        draft.channels = channels;
        changed();
      }),
    ),
    makeDiv(
      'ann-row',
      makeSpan('adm-label', 'When'),
      buildSegments(
        'When',
        [
          { id: 'now', label: 'Now' },
          { id: 'later', label: 'Schedule' },
        ],
        draft.when,
        (when) => {
          draft.when = when;
          changed();
        },
      ),
    ),
    draft.when === 'later' && timeFields(changed),
    note &&
      buildElement(
        'p',
        {
          class: note.isProblem ? 'ann-note ann-problem' : 'ann-note',
          role: note.isProblem ? 'alert' : 'status',
        },
        note.text,
      ),
    makeDiv('ann-acts', trial, draft.id && makeButton('mini-btn', stopEditing, 'Stop editing'), main),
  );
}

function edit({ follow }: DeskContext, announcement: Announcement): void {
  writeAnew(announcement);
  say('Editing a scheduled announcement.');
  follow();
  const title = document.querySelector<HTMLInputElement>('.ann-field input');
  title?.scrollIntoView({ block: 'center' });
  title?.focus({ preventScroll: true });
}

function sentRow(context: DeskContext, announcement: Announcement): Child[] {
  const { id, title, audience, channels, status } = announcement;
  const cancel = makeButton('mini-btn', () => void cancelAnnouncement(context, id), 'Cancel');
  cancel.disabled = desk.cancelling.has(id);
  const label = channelChoices.find((choice) => choice.id === channels)?.label ?? 'Both';
  const actions = status === 'scheduled' && [
    makeButton('mini-btn', () => edit(context, announcement), 'Edit'),
    cancel,
  ];
  return [title, audienceText(audience ?? {}), label, whenText(announcement), makeDiv('ann-acts', actions)];
}

function sentCard(context: DeskContext): HTMLElement {
  noteRead(deskChanges);
  loadSent(context);
  const { reply, error } = sentReport;
  const heads = ['Title', 'Who', 'As', 'When', ''].map((head) => ({ head }));
  const table = () =>
    figureTable(
      'Sent and scheduled',
      heads,
      (reply ?? []).map((announcement) => sentRow(context, announcement)),
    );
  return titledCard(
    'Sent and scheduled',
    error
      ? buildElement('p', { class: 'ann-problem', role: 'alert' }, error)
      : makeDiv('', !reply ? 'Loading…' : reply.length > 0 ? table() : 'Nothing sent yet.'),
  );
}

/** Where administrators write to many people at once. */
export function renderAnnouncements({ sync }: { sync: DeskContext['sync'] }): HTMLElement {
  const context = { sync, follow: follow };
  return makeDiv(
    'adm-section',
    buildElement('h2', null, 'Announcements'),
    makeDiv(
      'ann-desk',
      part('compose', composeCard),
      part('audience', () => audienceCard(context)),
      part('send', () => sendCard(context)),
      part('sent', () => sentCard(context)),
    ),
  );
}
