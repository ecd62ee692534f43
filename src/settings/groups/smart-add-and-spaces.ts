import { renderSmartAddSettings } from '#boards/settings/smart-add-settings.ts';
import { renderSpacesSettings } from '#boards/spaces/space-settings.ts';
import { plural } from '#foundation/text.ts';
import { readTypeLetters } from '#plan/typing/type-letters.ts';
import { readSmartAddPrefs } from '#plan/typing/typed-line.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';

/** How a typed line becomes a task, an event or a note, and in which list it goes. */
export const smartAddGroup: SettingsGroup = {
  id: 'smartadd',
  section: 'smartadd',
  label: 'Smart add',
  summary({ store: { data } }) {
    const { on, letters } = readTypeLetters(data);
    const kinds = [letters.task, letters.event, letters.note].join(' · ').toUpperCase();
    return `${on ? kinds : 'Letters off'} · ${readSmartAddPrefs(data).dates ? 'Dates on' : 'Dates off'}`;
  },
  body: ({ store }) => renderSmartAddSettings(store),
};

/** The spaces, which separate parts of the plan such as work and private life. */
export const spacesGroup: SettingsGroup = {
  id: 'spaces',
  section: 'spaces',
  label: 'Spaces',
  summary({ store }) {
    const { length } = store.data.spaces;
    return length === 0 ? 'None yet' : plural(length, 'space');
  },
  body: ({ store }) => renderSpacesSettings(store),
};
