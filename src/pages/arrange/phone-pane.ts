import './phone-pane.css';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import type { Block } from '#plan/document/layout-types.ts';
import { visibilityChoices } from '#plan/pages/block-visibility.ts';
import { locateBlock, maxPhoneName, visibleRowBlocks } from '#plan/pages/layout-model.ts';
import { type ArrangedPage, arrangedName, changeLayout } from './arranged-page.ts';

function changeBlock(page: ArrangedPage, id: string, label: string, change: (block: Block) => void): void {
  changeLayout(page, label, (layout) => {
    const place = locateBlock(layout, id);
    const block = place?.column.blocks[place.blockIndex];
    if (!block) return false;
    change(block);
    return true;
  });
}

function showSwitch(page: ArrangedPage, block: Block, name: string): HTMLElement {
  const { id, show } = block;
  const isOn = show !== 'desktop';
  const isOnlyHere = !visibilityChoices(block, 'phone').includes('hidden');
  return buildSwitchSelect({
    label: `Show ${name} on a phone`,
    on: isOn,
    disabled: isOnlyHere,
    ...(isOnlyHere && { title: 'It is hidden on the desktop, and a block shows on at least one screen' }),
    flip: () =>
      changeBlock(page, id, 'Changed where it shows', (block) => {
        if (isOn) block.show = 'desktop';
        else delete block.show;
      }),
  });
}

function nameField(page: ArrangedPage, { id, phoneName = '' }: Block, name: string): HTMLElement {
  const field = textInput(name, phoneName);
  field.maxLength = maxPhoneName;
  field.ariaLabel = `Name of ${name} on a phone`;
  field.addEventListener('change', () => {
    const typed = field.value.trim();
    if (typed === phoneName) return;
    changeBlock(page, id, 'Renamed a block on the phone', (block) => {
      if (typed) block.phoneName = typed;
      else delete block.phoneName;
    });
  });
  return field;
}

function blockLine(page: ArrangedPage, block: Block): HTMLElement {
  const name = arrangedName(page, block);
  return buildElement(
    'tr',
    null,
    buildElement('th', { scope: 'row' }, name),
    buildElement('td', null, showSwitch(page, block, name)),
    buildElement('td', null, nameField(page, block, name)),
  );
}

/** A table of what a phone shows of the page, beside a preview of the page on a phone. */
export function renderPhonePane(page: ArrangedPage): HTMLElement {
  const { hooks, layout } = page;
  const blocks = visibleRowBlocks(layout).filter(({ kind }) => kind !== 'header');
  const heads = ['Block', 'Show', 'Name on phone'].map((head) => buildElement('th', { scope: 'col' }, head));
  return makeDiv(
    'arr-phone',
    hooks.drawPhone(),
    makeDiv(
      'arr-phone-panel',
      makeSpan('arr-kicker', 'Phone'),
      buildElement('h2', null, 'What shows on a phone'),
      makeDiv(
        'arr-phone-line',
        makeSpan('', 'Rows as tabs'),
        buildSwitchSelect({
          label: 'Rows as tabs',
          on: hooks.rowsAsTabs,
          flip: () => hooks.setRowsAsTabs(!hooks.rowsAsTabs),
        }),
      ),
      buildElement(
        'table',
        { class: 'arr-phone-table' },
        buildElement('thead', null, buildElement('tr', null, heads)),
        buildElement(
          'tbody',
          null,
          blocks.map((block) => blockLine(page, block)),
        ),
      ),
      buildElement(
        'p',
        { class: 'arr-phone-note' },
        'A name is the tab’s label on a phone. Leave it empty to use the usual name. What you change shows on the phone at left.',
      ),
    ),
  );
}
