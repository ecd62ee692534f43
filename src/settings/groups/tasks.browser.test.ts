import { expect, onTestFinished, test } from 'vitest';
import { makeDiv } from '#foundation/ui/element.ts';
import { followedDiv } from '#foundation/ui/parts.ts';
import { makeList } from '#kit/plans.ts';
import { choose, field } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { SettingsContext } from '#settings/settings-groups.ts';
import { newTasksGroup } from './tasks.ts';

test('new tasks can’t go to a secluded list, but one that takes them already stays the chosen one', () => {
  const lists = [
    makeList('Home'),
    makeList('Diary', { secluded: true }),
    makeList('Work', { secluded: true, isCapture: true }),
  ];
  const context = { store: makeStore({ lists }) } as SettingsContext;
  document.body.append(followedDiv('', () => [makeDiv('', newTasksGroup.body(context))]));
  onTestFinished(() => document.body.replaceChildren());
  const shown = () => {
    const { options, selectedOptions } = field<HTMLSelectElement>('New tasks go to');
    return [selectedOptions[0]?.text, ...[...options].map(({ text }) => text).sort()];
  };
  expect(shown()).toEqual(['Work', 'Home', 'Work']);
  choose('New tasks go to', 'Home');
  expect(shown()).toEqual(['Home', 'Home']);
});
