import { addButton } from '#foundation/ui/add-button.ts';
import { buildElement, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { storingShown } from '#foundation/ui/parts.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { actionToast } from '#foundation/ui/toasts.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { liveComments } from '#plan/changes/comments.ts';
import { begunComment, keepBegun } from '#store/comment-drafts.ts';
import type { ItemThread } from './item-thread.ts';

const mostNames = 6;

/** Offers names below a text field while a mention with @ is being typed. */
function mentionPicker(field: HTMLTextAreaElement, names: readonly string[]) {
  const list = makeDiv('th-mentions');
  list.hidden = true;
  let offered: readonly string[] = [];

  const hide = () => {
    offered = [];
    list.hidden = true;
  };
  const pick = (name: string) => {
    const before = field.value.slice(0, field.selectionStart).replace(/@[\p{L}\p{N}_.-]*$/u, `@${name} `);
    field.value = before + field.value.slice(field.selectionStart);
    field.setSelectionRange(before.length, before.length);
    hide();
    field.focus();
    field.dispatchEvent(new Event('input', { bubbles: true }));
  };
  const refresh = () => {
    const call = /@([\p{L}\p{N}_.-]*)$/u.exec(field.value.slice(0, field.selectionStart));
    const typed = call?.[1]?.toLowerCase();
    offered =
      typed === undefined
        ? []
        : names.filter((name) => name.toLowerCase().startsWith(typed)).slice(0, mostNames);
    const isEmpty = typed !== undefined && names.length === 0;
    setChildren(
      list,
      isEmpty
        ? makeDiv('th-none', 'No one to mention · add custom assignees in Global Settings')
        : offered.map((name) => makeButton('option', () => pick(name), name)),
    );
    list.hidden = !isEmpty && offered.length === 0;
  };

  field.addEventListener('input', refresh);
  takeEscape(field, () => {
    const wasOpen = !list.hidden;
    hide();
    return wasOpen;
  });
  return {
    list,
    /** Inserts the first offered name. Returns whether there was one. */
    pickFirst: (): boolean => {
      const first = offered[0];
      if (first !== undefined) pick(first);
      return first !== undefined;
    },
  };
}

/** Names a sent comment whose text is being changed, so that the new text is kept like that of a new comment. */
export const changeOf = (commentId: string): string => `change:${commentId}`;

/** The comments on an item that were only written or changed, each with the key under which it is kept. */
export function begunComments({ key = '', comments, add, edit }: ItemThread) {
  const changes = liveComments(comments).map(({ id, text }) => ({
    key: changeOf(id),
    sent: text,
    send: (changed: string) => edit?.(id, changed),
  }));
  return [{ key, sent: '', send: add }, ...changes]
    .map((each) => ({ ...each, text: begunComment(each.key).trim() }))
    .filter(({ text, sent }) => text && text !== sent);
}

/** To be called after the window of an item has closed: offers to send the comments that were only begun there. */
export function offerBegunComment(thread: ItemThread): void {
  const { isThere, add } = thread;
  // Meanwhile, the window may be open again, and the comment sent there.
  const isUnsent = () => begunComments(thread).length > 0;
  if (!isUnsent() || !add) return;
  const sendAll = () => {
    for (const { key, text, send } of begunComments(thread)) {
      keepBegun(key, '');
      send?.(text);
    }
  };
  actionToast('Your comment isn’t sent yet.', 'Send', sendAll, () => isThere?.() !== false && isUnsent());
}

/** The field for writing a comment. If that isn't possible any more, what was begun there can still be copied. */
export function commentBox(thread: ItemThread, names: readonly string[]): HTMLDivElement {
  const { key = '' } = thread;
  const keep = storingShown(keepBegun);
  const field = buildElement('textarea', {
    class: 'cmp-input th-input',
    rows: 2,
    placeholder: 'Comment · @ to mention',
    'aria-label': 'Comment',
    readOnly: !thread.add,
    value: begunComment(key),
    onInput: () => {
      if (key) keep(key, field.value);
    },
  });
  const picker = mentionPicker(field, names);
  const send = () => {
    const text = field.value.trim();
    if (!text) return;
    keep(key, '');
    field.value = '';
    thread.add?.(text);
    sayAloud(() => 'Comment added');
  };
  field.addEventListener('keydown', (event) => {
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Tab')) return;
    const isSending = event.key === 'Enter' && (event.ctrlKey || event.metaKey);
    if (isSending) send();
    else if (event.ctrlKey || event.metaKey || event.shiftKey || !picker.pickFirst()) return;
    event.preventDefault();
    event.stopPropagation();
  });
  return makeDiv(
    'th-compose',
    field,
    picker.list,
    thread.add && makeDiv('th-acts', addButton(field, send, 'Comment', 'mini-btn is-main')),
  );
}
