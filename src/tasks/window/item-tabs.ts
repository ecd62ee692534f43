import './item-tabs.css';
import '#foundation/ui/tab-strip.css';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { Signal } from '#foundation/signals.ts';
import { cutText } from '#foundation/text.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { followedDiv, standingDiv, storingShown } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { liveComments } from '#plan/changes/comments.ts';
import { historySentence, samePerson } from '#plan/changes/history.ts';
import type { Comment } from '#plan/document/history-types.ts';
import { begunComment, keepBegun } from '#store/comment-drafts.ts';
import { changeOf, commentBox } from './comment-box.ts';
import { actorLabel, mentionText, threadDayLabel, threadTimeLabel } from './history-words.ts';
import type { ItemThread } from './item-thread.ts';

type ThreadTab = 'details' | 'comments' | 'history';

/** How the comments and the history of an item are shown. */
export interface ThreadTabsOptions {
  /** The names that a comment can mention. */
  names?: readonly string[];
}

/** Returns the current comments and history. */
type ThreadSource = () => ItemThread;

// The tab that was chosen last, on which the next window opens.
const lastThreadTab = new Signal<ThreadTab>('details');

function editBox({ edit }: ItemThread, id: string, typed: string): HTMLDivElement {
  const keep = storingShown(keepBegun);
  const field = buildElement('textarea', {
    class: 'cmp-input th-input',
    rows: 2,
    'aria-label': 'Edit comment',
    value: typed,
    onInput: () => keep(changeOf(id), field.value),
  });
  const cancel = () => keepBegun(changeOf(id), '');
  const save = () => {
    const text = field.value.trim();
    if (!text) return;
    cancel();
    edit?.(id, text);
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

/** The buttons of a comment are a group, which is named by this many characters of the comment. */
const wordsOfName = 60;

function commentItem(thread: ItemThread, comment: Comment): HTMLElement {
  const { by, at, editedAt, text, id } = comment;
  const isOwn = samePerson(by, thread.me);
  const canChange = thread.remove && (isOwn || thread.canDelete?.(comment));
  const item = buildElement('li', {
    class: by.ai ? 'th-c is-ai' : 'th-c',
    dataset: { record: `comment:${id}` },
  });
  const typed = canChange && begunComment(changeOf(id));
  if (typed) {
    item.append(editBox(thread, id, typed));
    return item;
  }
  const change = () => {
    keepBegun(changeOf(id), text);
    drawNow();
    document.querySelector<HTMLElement>(`[data-record="comment:${CSS.escape(id)}"] textarea`)?.focus();
  };
  const remove = () => {
    thread.remove?.(id);
  };
  const actions = canChange && [
    isOwn && thread.edit && makeButton('th-act', change, 'Edit'),
    thread.removesForGood
      ? confirmButton({
          label: 'Delete',
          confirm: 'Yes, delete',
          className: 'th-act',
          key: `delete-comment:${id}`,
          onConfirm: remove,
        })
      : makeButton('th-act', remove, 'Delete'),
  ];
  item.append(
    makeDiv(
      'th-meta',
      actorLabel(by),
      makeSpan('th-time', threadTimeLabel(at) + (editedAt ? ' · edited' : '')),
      actions &&
        buildElement(
          'span',
          { class: 'th-row-acts', role: 'group', 'aria-label': cutText(text, wordsOfName) },
          actions,
        ),
    ),
    makeDiv('th-text', mentionText(text)),
  );
  return item;
}

function commentList(thread: ItemThread, { names = [] }: ThreadTabsOptions): HTMLElement[] {
  const comments = liveComments(thread.comments);
  const list = comments.length
    ? buildElement(
        'ul',
        { class: 'th-list' },
        comments.map((comment) => commentItem(thread, comment)),
      )
    : makeDiv('th-none', 'No comments yet.');
  return thread.add || begunComment(thread.key ?? '') ? [list, commentBox(thread, names)] : [list];
}

function historyList({ history }: ItemThread): HTMLElement {
  // What somebody has done on a share can be heard of after later changes.
  const entries = sortedBy(history ?? [], ({ at }) => at, compareKeys).reverse();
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

/** Shows the fields, comments and history of an item as tabs. */
export function renderThreadTabs(
  content: readonly ChildNode[],
  source: ThreadSource,
  options: ThreadTabsOptions & { cls?: string; history?: boolean } = {},
): HTMLDivElement {
  const { cls = 'tw-side-in', history = true } = options;
  const choose = (tab: ThreadTab) => {
    lastThreadTab.value = tab;
    drawNow();
    host.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]')?.focus({ preventScroll: true });
  };
  const draw = () => {
    const thread = source();
    const chosen = lastThreadTab.value === 'history' && !history ? 'details' : lastThreadTab.value;
    const count = liveComments(thread.comments).length;
    const tabs: [ThreadTab, string][] = [
      ['details', 'Details'],
      ['comments', count ? `Comments ${count}` : 'Comments'],
    ];
    if (history) tabs.push(['history', 'History']);
    const step = (by: number) => {
      const next = tabs[tabs.findIndex(([tab]) => tab === chosen) + by];
      if (next) choose(next[0]);
    };
    // The panel keeps its scroll position until another tab is chosen.
    const panel = (of: ThreadTab, children: readonly ChildNode[]) => {
      const element = standingDiv(`th-body of-${of}`, children, (made) => {
        made.role = 'tabpanel';
        made.ariaLabel = tabs.find(([tab]) => tab === of)?.[1] ?? null;
      });
      element.hidden = of !== chosen;
      return element;
    };
    return [
      buildElement(
        'div',
        {
          class: 'tab-strip th-tabs',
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
              class: 'tab-strip-tab',
              type: 'button',
              role: 'tab',
              'aria-selected': String(tab === chosen),
              onClick: () => choose(tab),
            },
            label,
          ),
        ),
      ),
      // The fields stay on the page behind the other tabs: away from it, they would no longer follow what changes.
      panel('details', content),
      ...(chosen === 'comments' ? [panel(chosen, commentList(thread, options))] : []),
      ...(chosen === 'history' ? [panel(chosen, [historyList(thread)])] : []),
    ];
  };
  const host = followedDiv(`${cls} th-host`, draw);
  return host;
}

/** Shows only the comments of an item, or only its history. */
export function threadPane(
  which: 'comments' | 'history',
  source: ThreadSource,
  options: ThreadTabsOptions = {},
): HTMLDivElement {
  return followedDiv('th-host th-pane', () =>
    which === 'comments' ? commentList(source(), options) : [historyList(source())],
  );
}
