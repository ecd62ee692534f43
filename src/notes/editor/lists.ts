import { isList, renameElement, selectedLines } from './lines.ts';

/** The kinds of lists. */
export type ListKind = 'bulleted' | 'numbered' | 'checklist';

type List = HTMLUListElement | HTMLOListElement;

/** Which kind of list an element is. */
function kindOf(list: List): ListKind {
  if (list instanceof HTMLOListElement) return 'numbered';
  return list.classList.contains('chk') ? 'checklist' : 'bulleted';
}

function newList(kind: ListKind, start = 1): List {
  const list = document.createElement(kind === 'numbered' ? 'ol' : 'ul');
  if (kind === 'checklist') list.className = 'chk';
  if (list instanceof HTMLOListElement && start > 1) list.start = start;
  return list;
}

/** The list that an item is in. */
export function listOf(item: HTMLElement): List | undefined {
  const { parentElement } = item;
  return isList(parentElement) ? parentElement : undefined;
}

/** The items that the selection reaches into. */
function selectedItems(text: HTMLElement): HTMLElement[] {
  return selectedLines(text).flatMap((line) => line.closest('li') ?? []);
}

/** The item that the caret is in. */
export function currentItem(text: HTMLElement): HTMLElement | undefined {
  return selectedItems(text)[0];
}

/** The kind of the list that the caret is in. */
export function currentListKind(text: HTMLElement): ListKind | undefined {
  const item = currentItem(text);
  const list = item && listOf(item);
  return list && kindOf(list);
}

function changeKind(list: List, kind: ListKind): void {
  const changed = newList(kind);
  if (kind !== 'checklist') for (const item of list.children) item.removeAttribute('class');
  changed.append(...list.childNodes);
  list.replaceWith(changed);
}

/** Whether an item that follows a list goes on with it. */
function goesOn(list: Element | null, kind: ListKind, start = 1): list is List {
  if (!isList(list) || kindOf(list) !== kind) return false;
  return start === 1 || !(list instanceof HTMLOListElement) || start === list.start + list.childElementCount;
}

/** Makes an item of a line, in the list beside it or in one of its own. */
function listLine(line: HTMLElement, kind: ListKind, start = 1): void {
  const before = line.previousElementSibling;
  let list: List;
  if (goesOn(before, kind, start)) {
    list = before;
  } else {
    list = newList(kind, start);
    line.before(list);
  }
  const isHeading = /^H\d$/.test(line.tagName);
  if (isHeading) {
    const item = document.createElement('li');
    item.append(line);
    list.append(item);
  } else {
    list.append(renameElement(line, 'li'));
  }
  joinNext(list);
}

/** Lets a list take up the one right below it, when that goes on with it. */
function joinNext(list: List): void {
  const next = list.nextElementSibling;
  if (!goesOn(next, kindOf(list)) || next.hasAttribute('start')) return;
  list.append(...next.childNodes);
  next.remove();
}

/** Joins the list of the caret with the one below it, once nothing stands between them any more. */
export function joinLists(text: HTMLElement): void {
  const item = currentItem(text);
  const list = item && listOf(item);
  if (list) joinNext(list);
}

/**
 * Makes the selected lines items of a list; lists that they are in already take on the kind. Where boxes come or go, an
 * item and those after it part from those above.
 */
export function makeRichList(text: HTMLElement, kind: ListKind, start = 1): void {
  for (const line of selectedLines(text)) {
    const item = line.closest('li');
    const list = item && listOf(item);
    if (!item) listLine(line, kind, start);
    else if (list && kindOf(list) !== kind) {
      const hasBoxes = kindOf(list) === 'checklist';
      changeKind(hasBoxes === (kind === 'checklist') ? list : partFrom(item, list), kind);
    }
  }
}

/** The list from an item on, parted from the items above it. */
function partFrom(item: HTMLElement, list: List): List {
  const above = item.previousElementSibling;
  const rest = above instanceof HTMLElement ? itemsAfter(above, list) : undefined;
  if (rest) list.after(rest);
  return rest ?? list;
}

/** Moves the items after one into a list of their own. */
function itemsAfter(item: HTMLElement, list: List): List | undefined {
  const rest = newList(kindOf(list));
  while (item.nextSibling) rest.append(item.nextSibling);
  return rest.childElementCount > 0 ? rest : undefined;
}

/** Moves an item out of the item that its list is nested in; those after it stay below it. Tells whether it moved. */
function moveOut(item: HTMLElement): boolean {
  const list = listOf(item);
  const holder = list?.parentElement;
  if (!list || !(holder instanceof HTMLLIElement)) return false;
  const rest = itemsAfter(item, list);
  if (rest) item.append(rest);
  holder.after(item);
  if (list.childElementCount === 0) list.remove();
  return true;
}

/** Takes an item out of its lists: it is a plain line again, and the list goes on below it. */
function unlist(item: HTMLElement): void {
  while (moveOut(item)) {
    // One level after the other.
  }
  const list = listOf(item);
  if (!list) return;
  const rest = itemsAfter(item, list);
  if (rest) list.after(rest);
  const nested = [...item.children].filter(isList);
  const holdsLines = item.querySelector(':scope > :is(p, div, h1, h2, h3, h6, blockquote)');
  list.after(item, ...nested);
  if (holdsLines) item.replaceWith(...item.childNodes);
  else renameElement(item, 'p');
  if (list.childElementCount === 0) list.remove();
}

/** Takes the selected items out of their lists. */
export function unlistItems(text: HTMLElement): void {
  for (const item of selectedItems(text)) unlist(item);
}

/** Makes the selected lines a list of a kind, or plain lines when they are one. */
export function toggleList(text: HTMLElement, kind: ListKind): void {
  const isOn = selectedLines(text).every((line) => {
    const list = line.closest('li')?.parentElement;
    return isList(list) && kindOf(list) === kind;
  });
  if (isOn) unlistItems(text);
  else makeRichList(text, kind);
}

/** The selected items whose lists are not within another selected one. */
function outermostItems(text: HTMLElement): HTMLElement[] {
  const items = selectedItems(text);
  return items.filter((item) => !items.some((other) => other !== item && other.contains(item)));
}

/** Nests the selected items in the one before them. */
export function indentListItem(text: HTMLElement): void {
  const items = outermostItems(text);
  if (!(items[0]?.previousElementSibling instanceof HTMLLIElement)) return;
  for (const item of items) {
    const list = listOf(item);
    const before = item.previousElementSibling;
    if (!list || !(before instanceof HTMLLIElement)) continue;
    const nested = [...before.children].findLast(isList);
    const target = nested ?? newList(kindOf(list));
    if (!nested) before.append(target);
    target.append(item);
  }
}

/** Moves the selected items out by one level. */
export function outdentListItem(text: HTMLElement): void {
  outermostItems(text).forEach(moveOut);
}
