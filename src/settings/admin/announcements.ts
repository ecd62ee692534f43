/*
 * Draws the desk at which an administrator writes an announcement, picks who gets it, tries it
 * out, sends or schedules it, and edits or cancels what is still scheduled. Its four cards work on
 * the shared `desk` state: the fields follow draftChanges, the other three cards deskChanges. The
 * audience card asks reachReport for the count, and the sending card only reads that reply.
 * Sending to others goes from askToSend, which checks the draft, time and count, through the sheet
 * of confirmSending to sendToAll; a trial goes through askToTry to sendToMe.
 */
import './announcements.css';
import { deviceTimeZone } from '#foundation/dates.ts';
import { track } from '#foundation/signals.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { smallCheckbox, textInput } from '#foundation/ui/fields.ts';
import { part } from '#foundation/ui/parts.ts';
import { progressBar } from '#foundation/ui/progress-bar.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { glideTo } from '#foundation/ui/reduced-motion.ts';
import { openSheet } from '#foundation/ui/sheet.ts';
import {
  type Announcement,
  type AnnouncementChannels,
  announceBodyMax,
  announceTitleMax,
  audienceText,
  channelChoices,
  checkAnnouncement,
  momentText,
  sendMoment,
  whenText,
} from './announcement.ts';
import {
  cancelAnnouncement,
  chooseAudience,
  type DeskAccount,
  desk,
  deskChanges,
  draftChanges,
  type ReachCount,
  reachReport,
  say,
  sendToAll,
  sendToMe,
  sentAudience,
  sentReport,
  write,
  writeAnew,
  writeNew,
} from './announcement-desk.ts';
import { figureTable, formatCount, percentOf, titledCard } from './figures.ts';

const activityChoices = [
  { id: 'all', label: 'All' },
  { id: 'active', label: 'Active, last 90 days' },
  { id: 'inactive', label: 'Inactive, 90+ days' },
] as const;

const testChoices = [
  { id: 'any', label: 'Any' },
  { id: 'on', label: 'On' },
  { id: 'off', label: 'Off' },
] as const;

/**
 * The id is kept in `draft.when`; the code here tests it against 'later' alone, so anything else
 * it held would be treated as sending at once.
 */
const whenChoices = [
  { id: 'now', label: 'Now' },
  { id: 'later', label: 'Schedule' },
] as const;

/** A row of buttons, with its name before it. */
const namedRow = (segments: HTMLElement) =>
  makeDiv('ann-row wrap-row', makeSpan('adm-label', segments.ariaLabel), segments);

function labelled(label: string, control: HTMLElement): HTMLElement {
  control.ariaLabel = label;
  // edit() looks for `.ann-field input` to find the title, so this class and the title's place as
  // the first such input have to stay.
  return buildElement('label', { class: 'ann-field' }, makeSpan('adm-label', label), control);
}

/** The fields of the draft. Nothing is drawn anew while somebody writes in them. */
function composeCard(): HTMLElement {
  track(draftChanges);
  const { draft } = desk;
  const title = textInput('New: widget themes', draft.title);
  title.maxLength = announceTitleMax;
  const body = buildElement('textarea', {
    class: 'cmp-input',
    rows: 4,
    placeholder: 'What changed, in a sentence or two.',
    maxLength: announceBodyMax,
    value: draft.body,
  });
  const link = textInput('https://orvane.example/new (optional)', draft.link);
  const fields = { title, body, link };
  // The input event comes with each keystroke, so the draft is already up to date when a button on
  // another card is pressed.
  for (const key of ['title', 'body', 'link'] as const) {
    fields[key].addEventListener('input', () => write(key, fields[key].value));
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
  // Channel 'app' leaves out the email part, 'email' leaves out the other two, and 'both' gives
  // all three. With 'both', match 1200, phone 300, email 1100 and optout 100 the line reads "in
  // app 1,200 · phone notification 300 · email 1,100 (100 turned product emails off)".
  return [
    ...(channels === 'email'
      ? []
      : [`in app ${formatCount(match)}`, `phone notification ${formatCount(phone)}`]),
    ...(channels === 'app' ? [] : [`email ${formatCount(email)}${refused}`]),
  ].join(' · ');
}

function reach(): Child {
  const { reply, error } = reachReport;
  // The error is looked at first, so it also hides a reply that is still there; without either,
  // the count is on its way.
  if (error) return buildElement('p', { class: 'adm-problem', role: 'alert' }, error);
  if (!reply) return makeDiv('adm-about', 'Counting…');
  const { match, total } = reply;
  // percentOf gives whole percents and progressBar gets a fraction: 250 of 1000 accounts is 25,
  // then 0.25. A total of 0 gives 0.
  return [
    makeDiv(
      'ann-reach',
      makeSpan('adm-value', formatCount(match)),
      makeSpan('adm-about', `of ${formatCount(total)} accounts will get this`),
    ),
    progressBar(percentOf(match, total) / 100),
    makeDiv('adm-about', waysText(reply, desk.draft.channels)),
  ];
}

function audienceCard(sync: DeskAccount): HTMLElement {
  track(deskChanges);
  // Asked for on each drawing with the audience as it is now, and before reach() reads the reply,
  // so that the count follows the filters.
  reachReport.need(sync, { aud: sentAudience() });
  const { audience } = desk;
  // One row changes one filter and the other is carried over: with activity 'active', choosing
  // 'on' for the test features passes on activity 'active' and test 'on'.
  const choose = (change: Partial<typeof audience>) => chooseAudience({ ...audience, ...change });
  return titledCard(
    'Who gets it',
    makeDiv('adm-about', 'Filters combine: an account must match every row'),
    namedRow(
      buildSegments('Activity', activityChoices, audience.activity, (activity) => choose({ activity })),
    ),
    namedRow(buildSegments('Test features', testChoices, audience.test, (test) => choose({ test }))),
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
function confirmSending(sync: DeskAccount, count: ReachCount): void {
  const { draft, audience } = desk;
  const when = draft.when === 'later' ? `on ${momentText(sendMoment(draft))}` : 'now';
  const label = 'I sent it to myself and checked it';
  const tick = smallCheckbox(false, label);
  const go = makeButton(
    'mini-btn is-main',
    () => {
      // `close` is declared further down, which works because this runs only on a press, after
      // openSheet has returned.
      close();
      void sendToAll(sync);
    },
    `${verb()} for ${formatCount(count.match)} accounts`,
  );
  // Starts disabled and follows the tick both ways, so taking the tick off locks the button again.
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
function askToSend(sync: DeskAccount): void {
  const { draft } = desk;
  const count = reachReport.reply;
  // The first problem found wins, that of the draft before that of the time. The negated
  // comparison also catches an invalid Date, which is neither before nor after now; `<=` would let
  // it through.
  const problem =
    checkAnnouncement(draft) ??
    (draft.when === 'later' && !(sendMoment(draft) > new Date())
      ? 'Pick a time that hasn’t passed.'
      : undefined);
  // The test sits in a const so that TypeScript knows `count` is defined where mayAsk holds. A
  // match of 0 stops here too, so the sheet doesn't open for nobody.
  const mayAsk = !problem && count !== undefined && count.match > 0;
  // Before the button is drawn anew, so that it has the focus back afterwards.
  if (mayAsk) confirmSending(sync, count);
  say(mayAsk ? '' : (problem ?? 'No accounts match these filters.'), true);
}

function askToTry(sync: DeskAccount): void {
  // Only the draft itself is checked, not the time or the number of accounts, so a trial can be
  // sent before those are settled.
  const problem = checkAnnouncement(desk.draft);
  if (problem) say(problem, true);
  else void sendToMe(sync);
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
  // Time zone names have underscores for spaces: "America/New_York" is shown as "America/New
  // York".
  return makeDiv(
    'ann-row wrap-row',
    field('date', 'Day'),
    field('time', 'Time'),
    makeSpan('adm-about', (deviceTimeZone() || 'your time zone').replaceAll('_', ' ')),
  );
}

function sendCard(sync: DeskAccount): HTMLElement {
  track(deskChanges);
  const { draft, note, isBusy } = desk;
  const changed = () => deskChanges.note();
  const stopEditing = () => {
    writeNew();
    say('');
  };
  // Until the count is there, the button shows "…" in its place.
  const count = reachReport.reply;
  const main = makeButton(
    'mini-btn is-main',
    () => askToSend(sync),
    `${verb()} for ${count ? formatCount(count.match) : '…'} accounts…`,
  );
  const trial = makeButton('mini-btn', () => askToTry(sync), 'Send to me first');
  main.disabled = trial.disabled = isBusy;
  return titledCard(
    'Sending',
    namedRow(
      buildSegments('Send as', channelChoices, draft.channels, (channels) => {
        draft.channels = channels;
        changed();
      }),
    ),
    namedRow(
      buildSegments('When', whenChoices, draft.when, (when) => {
        draft.when = when;
        changed();
      }),
    ),
    draft.when === 'later' && timeFields(changed),
    note &&
      buildElement(
        'p',
        {
          class: note.isProblem ? 'ann-note adm-problem' : 'ann-note',
          role: note.isProblem ? 'alert' : 'status',
        },
        note.text,
      ),
    makeDiv('ann-acts', trial, draft.id && makeButton('mini-btn', stopEditing, 'Stop editing'), main),
  );
}

function edit(announcement: Announcement): void {
  writeAnew(announcement);
  say('Editing a scheduled announcement.');
  // The title field must be looked up after this, or the focus could go to an element that the
  // drawing then replaces.
  drawNow();
  const title = document.querySelector<HTMLInputElement>('.ann-field input');
  glideTo(title, 'center');
  // preventScroll keeps the browser from jumping to the field while glideTo moves there.
  title?.focus({ preventScroll: true });
}

function sentRow(sync: DeskAccount, announcement: Announcement): Child[] {
  const { id, title, audience, channels, status } = announcement;
  const cancel = makeButton('mini-btn', () => void cancelAnnouncement(sync, id), 'Cancel');
  cancel.disabled = desk.cancelling.has(id);
  const label = channelChoices.find((choice) => choice.id === channels)?.label ?? 'Both';
  const actions = status === 'scheduled' && [
    makeButton('mini-btn', () => edit(announcement), 'Edit'),
    cancel,
  ];
  // The cells stand in the order of the heads in sentCard, the buttons under the empty heading.
  // They are there only while the status is 'scheduled'.
  return [title, audienceText(audience ?? {}), label, whenText(announcement), makeDiv('ann-acts', actions)];
}

function sentCard(sync: DeskAccount): HTMLElement {
  track(deskChanges);
  sentReport.need(sync);
  const { reply, error } = sentReport;
  const heads = ['Title', 'Who', 'As', 'When', ''].map((head) => ({ head }));
  const table = () =>
    figureTable(
      'Sent and scheduled',
      heads,
      (reply ?? []).map((announcement) => sentRow(sync, announcement)),
    );
  return titledCard(
    'Sent and scheduled',
    error
      ? buildElement('p', { class: 'adm-problem', role: 'alert' }, error)
      : makeDiv('', !reply ? 'Loading…' : reply.length > 0 ? table() : 'Nothing sent yet.'),
  );
}

/** Where administrators write to many people at once. */
export function renderAnnouncements({ sync }: { readonly sync: DeskAccount }): HTMLElement {
  return makeDiv(
    'ann-desk',
    part('compose', composeCard),
    part('audience', () => audienceCard(sync)),
    part('send', () => sendCard(sync)),
    part('sent', () => sentCard(sync)),
  );
}
