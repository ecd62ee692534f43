import './thread-tabs.css';
import {
  buildElement,
  type Child,
  makeButton,
  makeDiv,
  makeSpan,
  setChildren,
} from '#foundation/ui/element.ts';
import { liveComments } from '#plan/changes/comments.ts';
import { historySentence, samePerson } from '#plan/changes/history.ts';
import type { Comment } from '#plan/document/history-types.ts';
import { commentBox } from './comment-box.ts';
import type { ItemThread } from './thread-access.ts';
import { actorLabel, mentionText, threadDayLabel, threadTimeLabel } from './thread-words.ts';

type ThreadTab = 'details' | 'comments' | 'history';

/** How the comments and the history of an item are shown. */
export interface ThreadOptions {
  /** Whom a comment can mention. */
  names?: readonly string[];
  /** Only to be read. */
  readOnly?: boolean;
}

/** Gives the thread as it is now. */
type ThreadSource = () => ItemThread;

// The next window opens on the tab that was chosen last.
let lastThreadTab: ThreadTab = 'details';

// Comments that are being changed, by id: windows are drawn anew while somebody writes.
const beingChanged = new Map<string, string>();

interface ThreadView extends ThreadOptions {
  thread: ItemThread;
  /** After a change: draws the owner, then the host of the list. */
  changed: () => void;
  /** Draws the host of the list only. */
  redrawHost: () => void;
}

function editBox(view: ThreadView, { id }: Comment): HTMLDivElement {
  const field = buildElement('textarea', {
    class: 'cmp-input th-input',
    rows: 2,
    'aria-label': 'Edit comment',
    value: beingChanged.get(id) ?? '',
    onInput: () => beingChanged.set(id, field.value),
  });
  const cancel = () => {
    beingChanged.delete(id);
    view.redrawHost();
  };
  const save = () => {
    const text = field.value.trim();
    if (!text) return;
    beingChanged.delete(id);
    view.thread.edit?.(id, text);
    view.changed();
  };
  return makeDiv(
    'th-compose',
    field,
    makeDiv(
      'th-acts',
      makeButton('mini-btn', cancel, 'Cancel'),
      makeButton('mini-btn is-main', save, 'Save'),
    ),
  );
}

function commentItem(view: ThreadView, comment: Comment): HTMLElement {
  const { thread, readOnly } = view;
  const { by, at, editedAt, text, id } = comment;
  const isOwn = samePerson(by, thread.me);
  const canChange = !readOnly && thread.remove && (isOwn || thread.canDelete?.(comment));
  const change = () => {
    beingChanged.set(id, text);
    item.replaceChildren(editBox(view, comment));
    item.querySelector('textarea')?.focus();
  };
  const actions = canChange && [
    isOwn && thread.edit && makeButton('th-act', change, 'Edit'),
    makeButton(
      'th-act',
      () => {
        thread.remove?.(id);
        view.changed();
      },
      'Delete',
    ),
  ];
  const item = buildElement('li', { class: by.ai ? 'th-c is-ai' : 'th-c' });
  if (canChange && beingChanged.has(id)) {
    item.append(editBox(view, comment));
    return item;
  }
  item.append(
    makeDiv(
      'th-meta',
      actorLabel(by),
      makeSpan('th-time', threadTimeLabel(at) + (editedAt ? ' · edited' : '')),
      actions && makeSpan('th-row-acts', actions),
    ),
    makeDiv('th-text', mentionText(text)),
  );
  return item;
}

function commentList(view: ThreadView): Child {
  const comments = liveComments(view.thread.comments);
  return [
    comments.length
      ? buildElement(
          'ul',
          { class: 'th-list' },
          comments.map((comment) => commentItem(view, comment)),
        )
      : makeDiv('th-none', 'No comments yet.'),
    !view.readOnly && commentBox(view.thread, view.names ?? [], view.changed),
  ];
}

function historyList({ thread }: ThreadView): Child {
  const entries = thread.history?.toReversed() ?? [];
  if (!entries.length) return makeDiv('th-none', 'No changes yet.');
  let day = '';
  const rows = entries.flatMap((entry) => {
    const heading = threadDayLabel(entry.at);
    const isNewDay = heading !== day;
    day = heading;
    return [
      isNewDay && buildElement('li', { class: 'th-day' }, heading),
      buildElement(
        'li',
        { class: entry.by.ai ? 'th-h is-ai' : 'th-h' },
        makeSpan('th-said', actorLabel(entry.by), ` ${historySentence(entry)}`),
        makeSpan('th-time', threadTimeLabel(entry.at)),
      ),
    ];
  });
  return buildElement('ul', { class: 'th-list' }, rows);
}

function viewOf(source: ThreadSource, options: ThreadOptions, redrawHost: () => void): ThreadView {
  const changed = () => {
    redrawHost();
  };
  return { ...options, thread: source(), changed, redrawHost };
}

/** Shows the fields of an item beside its comments and its history, one of them at a time. */
export function renderThreadTabs(
  content: readonly Child[],
  source: ThreadSource,
  options: ThreadOptions & { cls?: string; history?: boolean } = {},
): HTMLDivElement {
  const { cls = 'tw-side-in', history = true } = options;
  const host = makeDiv(`${cls} th-host`);
  let chosen = lastThreadTab === 'history' && !history ? 'details' : lastThreadTab;

  const choose = (tab: ThreadTab) => {
    chosen = lastThreadTab = tab;
    draw();
    host.querySelector<HTMLElement>('.th-tab.is-on')?.focus({ preventScroll: true });
  };
  const draw = () => {
    const view = viewOf(source, options, draw);
    const count = liveComments(view.thread.comments).length;
    const tabs: [ThreadTab, string][] = [
      ['details', 'Details'],
      ['comments', count ? `Comments ${count}` : 'Comments'],
    ];
    if (history) tabs.push(['history', 'History']);
    const step = (by: number) => {
      const next = tabs[tabs.findIndex(([tab]) => tab === chosen) + by];
      if (next) choose(next[0]);
    };
    setChildren(
      host,
      buildElement(
        'div',
        {
          class: 'th-tabs',
          role: 'tablist',
          'aria-label': 'Window side',
          onKeyDown: ({ key }) => {
            if (key === 'ArrowRight') step(1);
            else if (key === 'ArrowLeft') step(-1);
          },
        },
        tabs.map(([tab, label]) =>
          buildElement(
            'button',
            {
              class: tab === chosen ? 'th-tab is-on' : 'th-tab',
              type: 'button',
              role: 'tab',
              'aria-selected': String(tab === chosen),
              onClick: () => choose(tab),
            },
            label,
          ),
        ),
      ),
      buildElement(
        'div',
        { class: 'th-body', role: 'tabpanel' },
        chosen === 'details' ? content : chosen === 'comments' ? commentList(view) : historyList(view),
      ),
    );
  };
  draw();
  return host;
}

/** Shows only the comments of an item, or only its history. */
export function threadPane(
  which: 'comments' | 'history',
  source: ThreadSource,
  options: ThreadOptions = {},
): HTMLDivElement {
  const host = makeDiv('th-host th-pane');
  const draw = () => {
    const view = viewOf(source, options, draw);
    setChildren(host, which === 'comments' ? commentList(view) : historyList(view));
  };
  draw();
  return host;
}
