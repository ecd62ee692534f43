/*
 * Holds the texts of the help page and decides which of them can be seen. Articles lie on shelves;
 * `helpShelves` has them all, and `offeredArticles` leaves out those whose `isOffered` returns
 * false. The texts are put together once, when the module loads, with the parts that depend on the
 * configuration. `isOffered` is asked anew at each call, so a page that is registered later still
 * counts. `helpArticle` searches only what is offered, so the address of an unavailable article
 * leads to the same place as an unknown one.
 */
import { googleClient } from '#cloud/google/calendar-client.ts';
import { buildConfig } from '#foundation/build-settings.ts';
import { hasServerPart } from '#foundation/server-address.ts';
import { boxKinds } from '#plan/pages/display-options.ts';
import { hasScreen } from '#shell/page-builders.ts';
import { aiAppGuides, connectAiArticle } from './ai-app-guides.ts';
import type { HelpArticle } from './help-text.ts';

/** A group of articles with a heading. */
export interface HelpShelf {
  /**
   * Drawn as the heading above the links. On a phone, `columnHead` in the help page leaves it out
   * if it equals the label of a tab. "Getting started" does, so changing it in only one of the two
   * places would bring the heading back below its tab.
   */
  readonly label: string;
  /**
   * In the order in which they are drawn. Unavailable articles are in here too, so whatever shows
   * them to a person has to go through `offeredArticles` first.
   */
  readonly articles: readonly HelpArticle[];
}

/**
 * May be empty. The texts below therefore check it before they mention an address, and the page
 * does the same before it draws its mail line.
 */
const { supportEmail } = buildConfig;
/**
 * Written in the link format of `renderHelpText`. Because the target doesn't begin with "/", the
 * link gets no new tab, unlike the one to the privacy policy. With an empty address this would be
 * `[](mailto:)`, which the link pattern doesn't match, and the brackets would show as plain
 * characters. Both texts that use it add it only if `supportEmail` is set.
 */
const mailLink = `[${supportEmail}](mailto:${supportEmail})`;

/**
 * This shelf has to stay first in `helpShelves`, because the help page takes the first shelf for
 * its navigation items. The indentation of the texts doesn't matter, since `renderHelpText` trims
 * each line. Lines of a paragraph are joined with spaces and can wrap anywhere, but in a list each
 * line becomes an item of its own, so an item must stay on one line. A block is taken for a list
 * by its first character alone: a paragraph that begins with "-" or "1" would turn into one.
 */
const gettingStarted: readonly HelpArticle[] = [
  {
    id: 'welcome',
    title: 'Welcome to Orvane',
    text: `
      Orvane keeps what you want to do, get used to and remember in one place: tasks on lists, habits, events and notes.

      Start on [Today](#today). It shows what you have planned for the day. Everything else waits on its list until its
      day comes.

      - **Orvane** has where you want to go: the Planner, your goals, the Vision board and your pillars.
      - **Do** has Today, the week, your lists and your habits.
      - **Notes** has what you write down, in notebooks if you like.
      - **Calendar** has your events, and the tasks that have a time.

      Orvane works without a network, too: what you change is kept on your device, and reaches your other devices later.
      Tasks, habits, events, notes, notebooks, lists, goals, visions, pillars and dedicated zones that you delete wait in
      the [Trash](#trash) for 30 days.

      On a keyboard, **A**, **D**, **N** and **C** open Orvane, Do, Notes and the Calendar, **P** opens the Planner, and
      **S** finds tasks, notes, habits, goals, lists and pages.`,
  },
  {
    id: 'create',
    title: 'Add a task, event, note or habit',
    text: `
      Press **Create**, or **+** on a phone, and write what it is. The word at the top says what you make: press it for an
      event, a note, a habit, a list and more. On a computer, the keys **T** and **E** begin a task and an event from
      anywhere.

      A name and **Save** are enough. If you want, choose a list, a day, a time, a reminder and how much it matters.
      **+ Link** ties it to what it belongs to, and **More options** opens everything else.

      A new task lands on the list whose page you are on, and otherwise in the **Inbox**.`,
  },
  {
    id: 'smartadd',
    title: 'Smart add',
    text: `
      Write a line the way you would say it. Orvane takes the day, the time and the rest out of it, and shows below what
      it has understood. Press one of those to keep its words in the name instead.

      - Call the plumber **tomorrow at 7pm**
      - Gym **every mon and wed**
      - Write the report **by friday** **!high**
      - Read **for 30m**
      - Fix the tap **#home** puts it on the list Home
      - **Remind me to** call the bank **tomorrow at 9**
      - **e** Lunch with Ann **friday noon** makes an event, **n** Gift ideas a note

      [Global Settings › Smart add](#settings?q=smartadd) has the letters, and words by which tasks find their list by
      themselves.`,
  },
  {
    id: 'lists',
    title: 'Lists',
    text: `
      Make a list under **Do**: with **+** beside **Lists** in the sidebar, or with **+ New list** under **☰** on a phone.
      A **Kanban** has its tasks in columns, a **List** in rows; you can change that later.

      At the top, or under **⋯** on a phone, **Group & Sort** puts the tasks in another order, or into groups by day,
      impact and more. **+ Segment** adds a group of your own, and in a Kanban **+ Column**; a phone calls them **Add a
      segment** and **Add a column**. Drag tasks from one to the other.

      The gear there opens the settings of the list: its name and icon, what new tasks on it start with, how it looks,
      and under **Manage** how to copy it, put it away or delete it.

      On a keyboard, **Tab** leads to the tasks, and the arrow keys go from one to the next. With **Alt**, **↑** and **↓**
      move the task within its group, and **←** and **→** into another one. **Ctrl** with **Space** selects a task, and
      **Tab** then leads to what you can do with all that you have selected.`,
  },
  {
    id: 'share',
    title: 'Share a list',
    // A function and not a value, because pages can be registered after this module has loaded.
    // Asked too early, `hasScreen` would say no, and that answer would stay.
    isOffered: () => hasScreen('shared'),
    text: `
      Open the settings of the list with the gear at the top, or under **⋯** on a phone, and press **Sharing**. Write the
      email address of the person, choose what they may do there, and press **Invite**.

      They get an email, and the invitation waits under their bell. Once they have accepted, the list stands in their
      sidebar, and you both see what the other changes. Photos and files aren’t shared.

      To give somebody a task, open it and press **Assigned to**.`,
  },
  {
    id: 'plan',
    title: 'Plan your day',
    text: `
      Give a task a day, and it stands on [Today](#today) when that day comes. To choose another day, open the task.

      Give it a time, and it stands on the [Calendar](#calendar) as well. There you can also drag a task onto an hour.
      On a keyboard, **Alt** with the arrow keys moves a task or an event to another time, and **Alt** with **Shift** makes
      it longer or shorter.

      The pin on a task is the **Priority Pin**. Pin the few that matter most, and do them first.

      The [Planner](#planner?q=today) has all of that in one place. Press **Plan today** under **Orvane**.

      1. See what the day holds already, under **Planned for Today**.
      2. Take more from **Overdue**, **Goals**, **Suggested** and **Clean up**, beside or below it, with **Move to Today**.
      3. Drag each task to its hour on the **Calendar**, or press **Auto-schedule** to have them all find room.
      4. Press **Finish**.

      A phone asks one thing after the other: **Calendar**, **Tasks** and **Schedule**. **Tomorrow**, **Week** and
      **Month** at the top of the Planner look further ahead.

      To do one thing at a time, open the **Assistant** at the bottom right, or behind your picture on a phone, and press
      **Focus mode** or **Start Focus**. It keeps a single task in front of you, with the time that you have for it.`,
  },
  {
    id: 'arrange',
    title: 'Arrange a page',
    text: `
      Pages are made of blocks: tasks, habits, notes, events and many more. Press **Arrange this page** at the top
      right, beside the gear or under **⋯**. A list has **Arrange this list** in its settings, under **Layout**.

      - **+ Add a block** offers all there are.
      - Drag a block to move it.
      - **Edit** on a block says how wide it is, and what it shows.
      - On a computer, **Desktop** and **Phone** say for which screen you arrange.

      **Save** keeps it, and **Discard** puts the layout back.

      Tasks stand in one of two kinds of boxes:

      ${boxKinds.map(({ name, long }) => `- **${name}**: ${long}`).join('\n')}

      [Global Settings › Tabs](#settings?q=tabs) says which tabs lead to the pages, on a computer and on a phone.`,
  },
  {
    id: 'notes',
    title: 'Notes and notebooks',
    text: `
      Write into **Take a note…** on the [Notes](#notes) page, or draw with the pencil beside it. A note can have pictures
      and PDFs, a color, and links to tasks and events.

      **New notebook** in the sidebar, or under **☰** on a phone, makes a place for notes that belong together. Its gear
      says whether it shows them as cards or as pages in sections. **All notes** has what lies in any of them.`,
  },
  {
    id: 'google',
    title: 'Google Calendar and Tasks',
    // The client is asked when the articles are listed or looked up, not when the module loads.
    // While it says no, the article is missing from the links, and `helpArticle('google')` returns
    // undefined, so its address shows the index of the help page instead.
    isOffered: () => googleClient().isConfigured(),
    text: `
      Press **Connect Google Calendar** in [Global Settings › Connections](#settings?q=connections) and choose your
      account. Your events then stand on the Calendar and on Today, and what you change here changes there.

      **Disconnect** in the same place takes them out of Orvane. Nothing in Google is changed by that.

      A list can also be the same here and in **Google Tasks**, which stands below on that page:

      1. Choose the list under **Link a list…**.
      2. Press **Pick a list…**, and choose the list in Google Tasks. **+ Create a new list…** makes one there.

      What you add, change or finish on one side follows on the other. **Disconnect** beside a list ends that, and leaves
      its tasks on both sides.`,
  },
  {
    id: 'pillars',
    title: 'Pillars and goals',
    text: `
      Pillars are the big areas of your life: health, family, work. Make yours on [All pillars](#pillars), and rate how
      satisfied you are with each. The page of a pillar has all that belongs to it, and **+ Link** brings there what you
      already have.

      A goal is something to reach. [Goals](#goals) shows the ones you work on, the ones you have reached, and the ones
      for some day. Press a goal for its details: how far it has come, and the habits and tasks that bring it on. Press
      the number under **Now** to note where you are. **Edit** says how it is measured.

      The [Vision board](#vision) shows the life that you want, one pillar beside the other: your visions at the top, and
      below them the goals that lead there. Press **A new vision for** your pillar, and **+** at **Active goal** for a
      goal that brings you closer.`,
  },
  connectAiArticle,
];

/**
 * The ids share one namespace with the other shelves. `helpArticle` returns the first match in the
 * order of the shelves, so an id that is used twice would hide the later article; the prefix
 * "faq-" keeps `faq-google` apart from `google`. A condition inside a text, like the one about the
 * Android app under `faq-reminders`, is decided once on loading. If it yields an empty string at
 * the end of a text, the trimming in `renderHelpText` removes the blank line that is left.
 */
const questions: readonly HelpArticle[] = [
  {
    id: 'faq-beta',
    title: 'What does beta mean?',
    text: `
      Orvane is new, and still being built. Things may change or move, and you may run into a bug. Your tasks, notes and
      events stay safe through every update.`,
  },
  {
    id: 'faq-comments',
    title: 'How do comments and History work?',
    text: `
      Open a task, a habit or a note: beside **Details** it has **Comments** and **History**. Comments are for what comes up
      on the way, and stay with it.

      **History** writes itself. It says what was changed, when, and by whom.`,
  },
  {
    id: 'faq-private',
    title: 'Who can see my plan?',
    text: `
      You. It lies on your devices and in your account, and no other account can read it there. It is not encrypted against
      those who run the service, who could technically reach it.

      The [privacy policy](/privacy) says it in full.`,
  },
  {
    id: 'faq-google',
    title: 'Does it work without Google?',
    text: `
      Yes. Orvane has a calendar of its own, and everything else works without Google, too.`,
  },
  {
    id: 'faq-android',
    title: 'How do I get the Android app?',
    // Follows the same server part as the last sentence of `faq-reminders`, so that both mention
    // the Android app under the same condition. This one is evaluated at each call, the sentence
    // only once.
    isOffered: () => hasServerPart('apk'),
    text: `
      [Global Settings › Mobile app](#settings?q=mobile) has the app and the steps to install it. It also tells how to put
      Orvane on the home screen of an iPhone, or into a window of its own on a computer.`,
  },
  {
    id: 'faq-export',
    title: 'How do I export my data?',
    text: `
      Press **Download** in [Global Settings › General › Export](#settings?q=general). You get one .zip file with a backup,
      your tasks as a spreadsheet, your notes as text files, and your photos.

      To bring it all back, here or in another account, press **Choose a file…** in the same place and pick that .zip.`,
  },
  {
    id: 'faq-twostep',
    title: 'How do I turn on two-step sign-in?',
    // The text sends the person to the account page, so it is of use only where that page is
    // registered.
    isOffered: () => hasScreen('profile'),
    text: `
      Open [your account](#profile), press **Turn on** beside **Two-step sign-in**, and scan the code with an authenticator
      app. From then on, Orvane asks for the code of that app when you sign in on a new device.`,
  },
  {
    id: 'faq-delete',
    title: 'How do I delete my account?',
    // Needs both: the page with the button, and the part of the server that this condition names.
    // Without a support address, the second line of the text is left blank. Together with the
    // empty line after it, it still counts as one paragraph break, because the pattern `\n\s*\n`
    // takes in all blank lines in a row. The result is two paragraphs, with no empty one between
    // them.
    isOffered: () => hasScreen('profile') && hasServerPart('account'),
    text: `
      Open [your account](#profile) and press **Delete account** at the end of the page.
      ${supportEmail && `If you can’t sign in, write to ${mailLink}.`}

      That deletes everything that is kept for you, and can’t be undone. Export your data first if you want to keep it.`,
  },
  {
    id: 'faq-reminders',
    title: 'Why didn’t a reminder reach me?',
    text: `
      Look into [Global Settings › Notifications](#settings?q=notifications):

      - **Notifications on this device** has to be on, and your browser or phone has to allow them.
      - **Where they show** can leave out phones or computers.
      - Between **Not after** and **Not before**, only reminders with a time of their own ring.

      In a browser, reminders come only while it is running; what you missed waits under the bell.
      ${hasServerPart('apk') ? 'The Android app brings them at any time.' : ''}`,
  },
  {
    id: 'faq-feedback',
    title: 'How do I report a problem?',
    // Either way of writing is enough, the form or an address, just as for the "Contact" column
    // that the text points to. With the form but no address, the sentence ends after "page"; with
    // an address, ", or to" and the link follow before the full stop.
    isOffered: () => hasServerPart('feedback') || supportEmail !== '',
    text: `
      Write to us under **Contact** on the [Help](#start) page${supportEmail && `, or to ${mailLink}`}. Tell us what you did,
      what you saw, and what you had expected.`,
  },
];

/** All help articles, in the order of the help page. */
export const helpShelves: readonly HelpShelf[] = [
  { label: 'Getting started', articles: gettingStarted },
  ...(hasServerPart('oauth') ? [{ label: 'Connect an AI app', articles: aiAppGuides }] : []),
  { label: 'Questions', articles: questions },
];

/** The articles of a group whose subject is available. */
export function offeredArticles({ articles }: HelpShelf): HelpArticle[] {
  // Compares with false and doesn't test for true, because `isOffered` is optional. For `welcome`,
  // which has none, the call gives undefined, and undefined !== false keeps the article. The
  // result is a new array in the same order, and it is empty if nothing on the shelf is available.
  return articles.filter(({ isOffered }) => isOffered?.() !== false);
}

/** The article with an id, if it exists and is available. */
export function helpArticle(id: string): HelpArticle | undefined {
  // All shelves are filtered before the search begins, so each lookup asks every `isOffered`
  // again, and the answer can change between two calls. An empty id matches no article. The help
  // page relies on undefined here to draw its index.
  return helpShelves.flatMap(offeredArticles).find((article) => article.id === id);
}
