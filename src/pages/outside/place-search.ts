import { buildConfig } from '#foundation/build-settings.ts';
import { Signal } from '#foundation/signals.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { textInput } from '#foundation/ui/fields.ts';
import { followedDiv, ownSignal } from '#foundation/ui/parts.ts';
import { foundPlaces, type WeatherPlace } from '#plan/media/weather.ts';
import { askForJson } from './ask-outside.ts';

/** A search for a place, remembered through redraws. */
interface Search {
  typed: string;
  /** The text of the last search. */
  asked: string;
  /** The places that were found, or a message if there are none. */
  readonly found: Signal<readonly WeatherPlace[] | string>;
}

const newSearch = (): Search => ({ typed: '', asked: '', found: new Signal('') });

async function findPlaces(asked: string): Promise<readonly WeatherPlace[] | string> {
  const address = `${buildConfig.services.geocoding}/v1/search?count=5&language=en&name=${encodeURIComponent(asked)}`;
  const places = foundPlaces(await askForJson(address));
  if (!places) return 'Could not look that up.';
  return places.length > 0 ? places : 'Nothing found';
}

/** The field for searching a place, and the places that were found. */
export function renderPlaceSearch(blockId: string, pick: (place: WeatherPlace) => void): HTMLElement {
  const latest = ownSignal(`place ${blockId}`, newSearch());
  const search = latest.value;
  const field = textInput('City or town', search.typed);
  field.ariaLabel = 'City or town';
  field.addEventListener('input', () => {
    search.typed = field.value;
  });

  const choice = (place: WeatherPlace) =>
    makeButton(
      'mini-btn',
      () => {
        latest.value = newSearch();
        pick(place);
      },
      place.place,
    );
  const results = followedDiv('weather-found', () => {
    const found = search.found.value;
    return typeof found === 'string' ? [new Text(found)] : found.map(choice);
  });
  results.role = 'status';
  const find = async () => {
    const asked = field.value.trim();
    if (!asked) {
      field.focus();
      return;
    }
    search.asked = asked;
    search.found.value = 'Searching…';
    const found = await findPlaces(asked);
    // The person may have started another search meanwhile.
    if (search.asked === asked) search.found.value = found;
  };
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    void find();
  });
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
