import { isList, renameElement, selectedLines } from './lines.ts';

export type ListKind = 'bulleted' | 'numbered' | 'checklist';

type List = HTMLUListElement | HTMLOListElement;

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
export function listAround(item: HTMLElement): List | undefined {
  const { parentElement } = item;
  return isList(parentElement) ? parentElement : undefined;
}

/** The list items that the selection covers at least partly. */
function selectedItems(text: HTMLElement): HTMLElement[] {
  return selectedLines(text).flatMap((line) => line.closest('li') ?? []);
}

/** The list item with the caret. */
export function currentItem(text: HTMLElement): HTMLElement | undefined {
  return selectedItems(text)[0];
}

/** The kind of the list with the caret. */
export function currentListKind(text: HTMLElement): ListKind | undefined {
  const item = currentItem(text);
  const list = item && listAround(item);
  return list && kindOf(list);
}

function changeKind(list: List, kind: ListKind): void {
  const changed = newList(kind);
  if (kind !== 'checklist') for (const item of list.children) item.removeAttribute('class');
  changed.append(...list.childNodes);
  list.replaceWith(changed);
}

/**
 * Whether an item can be added to the end of a list: it must be of the same kind, and a numbered item must have the
 * next number.
 */
function goesOn(list: Element | null, kind: ListKind, start = 1): list is List {
  if (!isList(list) || kindOf(list) !== kind) return false;
  return start === 1 || !(list instanceof HTMLOListElement) || start === list.start + list.childElementCount;
}

/** Turns a line into a list item. It joins the list beside it if possible, otherwise it gets a new list. */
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

/** Merges a list with the one directly below it, if that continues it. */
function joinNext(list: List): void {
  const next = list.nextElementSibling;
  if (!goesOn(next, kindOf(list)) || next.hasAttribute('start')) return;
  list.append(...next.childNodes);
  next.remove();
}

/**
 * Merges the list with the caret and the one below it. To be called after the text between them may have been deleted.
 */
export function joinLists(text: HTMLElement): void {
  const item = currentItem(text);
  const list = item && listAround(item);
  if (list) joinNext(list);
}

/**
 * Turns the selected lines into items of a list. Lists that they are already in change their kind. When changing to or
 * from a checklist, the items above the selection keep their kind, so the list is split.
 */
export function makeRichList(text: HTMLElement, kind: ListKind, start = 1): void {
  for (const line of selectedLines(text)) {
    const item = line.closest('li');
    const list = item && listAround(item);
    if (!item) listLine(line, kind, start);
    else if (list && kindOf(list) !== kind) {
      const hasBoxes = kindOf(list) === 'checklist';
      changeKind(hasBoxes === (kind === 'checklist') ? list : partFrom(item, list), kind);
    }
  }
}

/** Splits a list before an item, and returns the part that starts with the item. */
function partFrom(item: HTMLElement, list: List): List {
  const above = item.previousElementSibling;
  const rest = above instanceof HTMLElement ? itemsAfter(above, list) : undefined;
  if (rest) list.after(rest);
  return rest ?? list;
}

/** Moves the items after one into a new list. */
function itemsAfter(item: HTMLElement, list: List): List | undefined {
  const rest = newList(kindOf(list));
  while (item.nextSibling) rest.append(item.nextSibling);
  return rest.childElementCount > 0 ? rest : undefined;
}

/**
 * Moves an item of a nested list out by one level. What follows it in the same outer item becomes nested in it, so that
 * the order of the lines stays the same. Returns whether it moved.
 */
function moveOut(item: HTMLElement): boolean {
  const list = listAround(item);
  const holder = list?.parentElement;
  if (!list || !(holder instanceof HTMLLIElement)) return false;
  const rest = itemsAfter(item, list);
  if (rest) item.append(rest);
  while (list.nextSibling) item.append(list.nextSibling);
  holder.after(item);
  if (list.childElementCount === 0) list.remove();
  return true;
}

/** Turns an item into a normal line, whatever its level. The list continues below it. */
function unlist(item: HTMLElement): void {
  while (moveOut(item)) {
    // Moves it out level by level.
  }
  const list = listAround(item);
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

/** Turns the selected items into normal lines. */
export function unlistItems(text: HTMLElement): void {
  for (const item of selectedItems(text)) unlist(item);
}

/** Turns the selected lines into a list of a kind, or back into normal lines if they already are one. */
export function toggleList(text: HTMLElement, kind: ListKind): void {
  const isOn = selectedLines(text).every((line) => {
    const list = line.closest('li')?.parentElement;
    return isList(list) && kindOf(list) === kind;
  });
  if (isOn) unlistItems(text);
  else makeRichList(text, kind);
}

/** The selected items without those that are nested in another selected one. */
function outermostItems(text: HTMLElement): HTMLElement[] {
  const items = selectedItems(text);
  return items.filter((item) => !items.some((other) => other !== item && other.contains(item)));
}

/** Nests the selected items in the item before them. */
export function indentListItem(text: HTMLElement): void {
  const items = outermostItems(text);
  if (!(items[0]?.previousElementSibling instanceof HTMLLIElement)) return;
  for (const item of items) {
    const list = listAround(item);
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
