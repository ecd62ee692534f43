import '#shell/phone/phone.css';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { PageContext } from '#shell/page-builders.ts';
import { sheetLine, sheetRow } from '#shell/phone/sheet-rows.ts';
import { shownSettingsSections } from '#shell/tables/sections.ts';

/** The list of sections, which a phone shows before one is chosen. */
export function settingsIndex({ store, go }: Pick<PageContext, 'store' | 'go'>): HTMLElement {
  const sections = shownSettingsSections(store.data);
  return makeDiv(
    'view',
    buildElement('h1', { class: 'page-title' }, 'Global Settings'),
    sections.map(({ id, label, group }, index) => [
      index > 0 && sections[index - 1]?.group !== group && sheetLine(),
      sheetRow({ label, end: makeSpan('psheet-more', '›'), run: () => go('settings', id) }),
    ]),
  );
}
