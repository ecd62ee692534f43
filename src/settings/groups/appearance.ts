/*
 * Lets the person choose a fixed theme, a pair of themes that change with the time of day, and the
 * application icon. The groups read the settings in the store when they are drawn, and write
 * through `changeSettings`. The fixed theme and the automatic change are linked: choosing a theme
 * turns the automatic change off, but keeps its times and looks.
 */
import './appearance.css';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import type { AutoThemePrefs } from '#plan/document/settings-types.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { defaultAutoTheme, type Theme, themeById, themes } from '#plan/settings/themes.ts';
import { cardBlurb, explainedRow, looseOnCard, settingsCard } from '#settings/settings-card.ts';
import { changeSettings, type SettingsContext, type SettingsGroup } from '#settings/settings-groups.ts';
import { appIcons, appIconUrl, pickAppIcon } from '#shell/themes.ts';
import { keptField } from '#tasks/settled-field.ts';

/**
 * The alternative text is empty because the name is written beside the picture.
 */
const iconPicture = (icon: string) => buildElement('img', { src: appIconUrl(icon), alt: '' });

/** The application icon that matches a theme. */
const logoOf = ({ id }: Theme) => pickAppIcon(id === 'black' ? 'dark' : id);

/**
 * Fills the gaps in what is stored with the defaults, so callers get every field. If only `on:
 * true` is stored, the day still starts at 07:00. The result is a new object, and changing it
 * doesn't touch the store.
 */
function autoThemeOf({ store }: Pick<SettingsContext, 'store'>): Required<AutoThemePrefs> {
  return { ...defaultAutoTheme, ...store.data.settings.themeAuto };
}

const chosenTheme = ({ store }: Pick<SettingsContext, 'store'>) => themeById(store.data.settings.theme);

function chooseTheme(context: SettingsContext, { id, name }: Theme): void {
  // Read before the change. Afterwards `on` would already be false, and the message below would
  // never appear.
  const auto = autoThemeOf(context);
  trackEvent('theme_chosen', { theme: name });
  // Both settings change in one call. If the automatic change is already off, the spread adds
  // nothing and `themeAuto` is left alone.
  changeSettings(context, { theme: id, ...(auto.on && { themeAuto: { ...auto, on: false } }) });
  if (!auto.on) return;
  showLightToast(
    'Switch automatically is off, so your theme stays. Turn it back on under Day and night.',
    4_200,
  );
}

function themeTile(context: SettingsContext, theme: Theme): HTMLElement {
  const isUsed = chosenTheme(context).id === theme.id;
  // Hidden from screen readers, which would otherwise read the brand before the name of each
  // theme.
  const look = buildElement(
    'span',
    { class: 'gs-theme-look', dataset: { theme: theme.id }, 'aria-hidden': 'true' },
    makeSpan('gs-theme-brand', iconPicture(logoOf(theme)), 'Orvane'),
    makeSpan('gs-theme-card'),
  );
  const tile = makeButton(
    'gs-theme',
    () => chooseTheme(context, theme),
    look,
    theme.name,
    isUsed && makeSpan('gs-theme-used', 'In use'),
  );
  // Also written as "false", so that an unused tile is still announced as a button that can be
  // pressed.
  tile.ariaPressed = String(isUsed);
  return tile;
}

/** The theme of the application. */
export const themeGroup: SettingsGroup = {
  id: 'look',
  section: 'appearance',
  label: 'Theme',
  // Names the fixed theme, even while the automatic change shows another one.
  summary: (context) => chosenTheme(context).name,
  body: (context) =>
    settingsCard(
      cardBlurb('Changes the colors, cards and buttons across the app, on every device.'),
      looseOnCard(
        makeDiv(
          'gs-themes',
          themes.map((theme) => themeTile(context, theme)),
        ),
      ),
    ),
};

/**
 * `theme` and `from` are names of fields in the automatic settings. `as const` keeps them as
 * literal types, so that they can be used as keys below.
 */
const sides = [
  { label: 'Day look', theme: 'day', from: 'lightFrom', isDark: false },
  { label: 'Night look', theme: 'night', from: 'darkFrom', isDark: true },
] as const;

/** The automatic change between a theme for the day and one for the night. */
export const dayAndNightGroup: SettingsGroup = {
  id: 'daynight',
  section: 'appearance',
  label: 'Day and night',
  summary: (context) => (autoThemeOf(context).on ? 'On' : 'Off'),
  body(context) {
    const auto = autoThemeOf(context);
    // Reads the settings again instead of using `auto`, which dates from the last drawing. A
    // change made since then is therefore not overwritten.
    const change = (changes: Partial<AutoThemePrefs>) =>
      changeSettings(context, { themeAuto: { ...autoThemeOf(context), ...changes } });
    return settingsCard(
      explainedRow(
        'Switch automatically',
        'One look while the sun is up and another after dark. It changes by itself.',
        buildSwitchSelect({
          label: 'Switch automatically',
          on: auto.on,
          flip: () => change({ on: !auto.on }),
        }),
      ),
      sides.map(({ label, theme, from, isDark }) => {
        // The day is offered only light themes, and the night only dark ones.
        const offered = themes
          .filter(({ dark }) => dark === isDark)
          .map(({ id, name }) => ({ id, label: name }));
        const look = selectControl(label, themeById(auto[theme]).id, offered, (id) =>
          change({ [theme]: id }),
        );
        const start = keptField('time', auto[from], `${label} from`, (time) => change({ [from]: time }));
        // While the automatic change is off, the fields are disabled but not hidden, so the stored
        // times and looks stay visible.
        look.disabled = start.disabled = !auto.on;
        return settingsRow(label, makeDiv('wrap-row', 'from', start, look));
      }),
    );
  },
};

/**
 * Names for the preview. "Orvane" must match the comparison there, because only that entry gets a
 * picture.
 */
const homeScreen = ['Photos', 'Maps', 'Mail', 'Camera', 'Music', 'Orvane', 'Clock', 'Notes'];

/** The icon of the application. */
export const appIconGroup: SettingsGroup = {
  id: 'appicon',
  section: 'appearance',
  label: 'Mobile app + tab icon',
  summary({ store }) {
    const icon = pickAppIcon(store.data.settings.appIcon);
    // The summary stays empty if no icon in the list has this id.
    return appIcons.find(({ id }) => id === icon)?.name ?? '';
  },
  body(context) {
    const chosen = pickAppIcon(context.store.data.settings.appIcon);
    const icons = appIcons.map(({ id, name }) => {
      const choose = () => changeSettings(context, { appIcon: id });
      const button = makeButton('gs-icon', choose, iconPicture(id), name);
      button.ariaPressed = String(id === chosen);
      return button;
    });
    const preview = makeDiv(
      'gs-icon-places',
      makeDiv(
        'gs-home-screen',
        homeScreen.map((name) => makeDiv('', name === 'Orvane' && iconPicture(chosen), name)),
      ),
      makeDiv('gs-tab', iconPicture(chosen), 'Today · Orvane'),
    );
    // The preview only repeats the choice as a picture, so screen readers skip it.
    preview.ariaHidden = 'true';
    return settingsCard(
      cardBlurb(
        "Your phone's home screen icon and the browser tab icon. The logo in the sidebar follows the theme.",
      ),
      looseOnCard(makeDiv('gs-icons', icons)),
      looseOnCard(preview),
    );
  },
};
