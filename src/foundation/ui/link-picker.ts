import { searchForm } from '#foundation/text-match.ts';
import './links.css';
import { buildElement, makeButton, makeDiv, makeSpan, setChildren } from './element.ts';
import { textInput } from './fields.ts';
import { moveFocus } from './focus.ts';
import { openSheet } from './sheet.ts';

/** Something that can be linked. */
export interface LinkOption {
  id: string;
  label: string;
  /** What it is, shown below its name. */
  sub?: string | undefined;
}

const mostShown = 40;

/**
 * Lets the person link several things, one after the other. Returns the function that closes the picker, for callers
 * that want only one.
 */
export function openLinkPicker(
  title: string,
  options: readonly LinkOption[],
  onPick: (id: string) => void,
): () => void {
  let offered = [...options];
  const search = textInput('Search');
  search.ariaLabel = 'Search';
  const list = makeDiv('link-options');

  const matches = () => {
    const typed = searchForm(search.value.trim());
    return offered.filter(({ label }) => searchForm(label).includes(typed));
  };
  const pick = ({ id }: LinkOption) => {
    offered = offered.filter((option) => option.id !== id);
    onPick(id);
    // If the linked option was the only match, the search is cleared. Otherwise “No match” would look as if it hadn't
    // been found.
    if (!matches().length) search.value = '';
    refresh();
    // The person can go on typing to find the next one.
    search.focus();
    search.select();
  };
  const refresh = () => {
    const found = matches().slice(0, mostShown);
    setChildren(
      list,
      found.map((option) =>
        makeButton(
          'option link-option',
          () => pick(option),
          makeSpan('link-option-name', option.label),
          option.sub && makeSpan('link-option-sub', option.sub),
        ),
      ),
      !found.length && makeDiv('link-none', search.value.trim() ? 'No match' : 'Nothing left to link'),
    );
  };
  search.addEventListener('input', refresh);
  search.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    list.querySelector('button')?.click();
  });

  const body = makeDiv('link-picker', search, list);
  body.addEventListener('keydown', (event) => {
    const stops = [search, ...list.querySelectorAll<HTMLElement>('button')];
    moveFocus(stops, event);
  });
  refresh();
  const close = openSheet({
    kind: 'link-picker-back',
    head: buildElement('h2', null, title),
    body: [
      body,
      makeDiv(
        'key-sheet-foot',
        makeButton('mini-btn', () => close(), 'Close'),
      ),
    ],
    focus: search,
  });
  return close;
}
