import { buildConfig } from '#foundation/build-settings.ts';
import { buildElement, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { foundPlaces, type WeatherPlace } from '#plan/media/weather.ts';
import { askForJson } from './ask-outside.ts';

interface Search {
  typed: string;
  /** What was looked for last. */
  asked: string;
  /** What it has found, or what there is to say in place of that. */
  found: readonly WeatherPlace[] | string;
  /** Shows what it has found where it was drawn last. */
  show: () => void;
}

// A search outlasts a redraw of the page around it.
const searches = new Map<string, Search>();

async function findPlaces(asked: string): Promise<readonly WeatherPlace[] | string> {
  const address = `${buildConfig.services.geocoding}/v1/search?count=5&language=en&name=${encodeURIComponent(asked)}`;
  const places = foundPlaces(await askForJson(address));
  if (!places) return 'Could not look that up.';
  return places.length > 0 ? places : 'Nothing found';
}

/** A field in which a place is looked for, and the places that were found. */
export function renderPlaceSearch(blockId: string, pick: (place: WeatherPlace) => void): HTMLElement {
  const search = searches.get(blockId) ?? { typed: '', asked: '', found: '', show() {} };
  searches.set(blockId, search);
  const results = buildElement('div', { class: 'weather-found', role: 'status' });
  const field = textInput('City or town', search.typed);
  field.ariaLabel = 'City or town';
  field.addEventListener('input', () => {
    search.typed = field.value;
  });

  const choice = (place: WeatherPlace) =>
    makeButton(
      'mini-btn',
      () => {
        searches.delete(blockId);
        pick(place);
      },
      place.place,
    );
  search.show = () => {
    const { found } = search;
    setChildren(results, typeof found === 'string' ? found : found.map(choice));
  };
  const find = async () => {
    const asked = field.value.trim();
    if (!asked) {
      field.focus();
      return;
    }
    Object.assign(search, { asked, found: 'Searching…' });
    search.show();
    const found = await findPlaces(asked);
    // Another one may have been looked for meanwhile.
    if (search.asked !== asked) return;
    search.found = found;
    search.show();
  };
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    void find();
  });
  search.show();
  return makeDiv(
    'weather-search',
    makeDiv(
      'weather-search-line',
      field,
      makeButton('mini-btn', () => void find(), 'Find'),
    ),
    results,
  );
}
