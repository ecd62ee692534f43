import { appendChildren } from '#foundation/ui/element.ts';
import { makeBlock, makeLayout, makeRow } from '#kit/pages.ts';
import { buttonsNamed, field, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import '#pages/all-blocks.ts';
import { afterEach, expect, test } from 'vitest';
import type { ConfigWriter } from '#pages/block-kinds.ts';
import type { Block } from '#plan/document/layout-types.ts';
import { tabsSettingsRows } from './tabs-settings.ts';

afterEach(() => document.body.replaceChildren());

/** Draws the settings of a tabs block with two tabs, and redraws them after each change. */
function openRows(): Block {
  const tabs = [
    { id: 't1', name: 'One', block: makeBlock('text', { config: { body: 'Words' } }) },
    { id: 't2', name: 'Two', block: null },
  ];
  const block = makeBlock('tabs', { config: { tabs, active: 't1' } });
  const layout = makeLayout([makeRow([[block]])]);
  const saveConfig: ConfigWriter = (patch) => {
    Object.assign(block.config, typeof patch === 'function' ? patch(block.config) : patch);
  };
  const draw = () => {
    const { content } = tabsSettingsRows({
      store: makeStore(),
      layout,
      block,
      host: undefined,
      configNow: () => block.config,
      saveConfig,
      keepConfig: saveConfig,
      write(patch) {
        saveConfig(patch);
        draw();
      },
      openSettingsFor() {},
    });
    document.body.replaceChildren();
    appendChildren(document.body, [content]);
  };
  draw();
  return block;
}

const pick = (name: string, value: string) => {
  const select = field<HTMLSelectElement>(name);
  select.value = value;
  select.dispatchEvent(new Event('change'));
};

test('tabs can be added, moved and removed, but the last one stays', () => {
  const { config } = openRows();
  press('+ Add tab');
  press('Move Tab 3 up');
  expect(config.tabs).toMatchObject([{ name: 'One' }, { name: 'Tab 3' }, { name: 'Two' }]);
  buttonsNamed('Remove this tab')[0]?.click();
  buttonsNamed('Remove this tab')[0]?.click();
  expect(config).toMatchObject({ tabs: [{ id: 't2' }], active: 't2' });
  expect(buttonsNamed('Remove this tab')).toEqual([]);
});

test('choosing another kind of block for a tab replaces the old block and its settings', () => {
  const { config } = openRows();
  pick('Block of tab 1', 'pillar');
  expect(config.tabs).toMatchObject([{ block: { kind: 'pillar', config: { pillarId: null } } }, {}]);
  pick('Block of tab 1', '');
  expect(config.tabs).toMatchObject([{ block: null }, {}]);
});
