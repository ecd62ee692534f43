import './weather.css';
import { buildConfig } from '#foundation/build-settings.ts';
import { localDateOfKey } from '#foundation/dates.ts';
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { selectRow } from '#foundation/ui/setting-rows.ts';
import { settingsRow } from '#foundation/ui/side-window.ts';
import type {
  BlockContext,
  BlockSettingsContext,
  BlockSettingsRows,
  LateBlockKind,
} from '#pages/block-kinds.ts';
import { quietText } from '#pages/blocks/empty-block-text.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import {
  type Forecast,
  type ForecastDay,
  readForecast,
  skyOf,
  usualTemperatureUnit,
  weatherDays,
  weatherNeedsPlace,
  weatherSpans,
} from '#plan/media/weather.ts';
import { askForJson } from './ask-outside.ts';
import { cachedFetch } from './cached-fetch.ts';
import { renderPlaceSearch } from './place-search.ts';

const maxAgeMs = 30 * 60_000;

const units = [
  { id: 'f', label: '°F' },
  { id: 'c', label: '°C' },
] as const;

const unitOf = ({ unit }: BlockConfig) =>
  units.find(({ id }) => id === unit)?.id ?? usualTemperatureUnit(navigator.language);

function forecastAddress(config: BlockConfig): string {
  const query = [
    `latitude=${config.lat}`,
    `longitude=${config.lon}`,
    'current=temperature_2m,apparent_temperature,weather_code,wind_speed_10m',
    'daily=weather_code,temperature_2m_max,temperature_2m_min,precipitation_probability_max',
    'timezone=auto',
    `forecast_days=${Math.max(1, weatherDays(config))}`,
    ...(unitOf(config) === 'f' ? ['temperature_unit=fahrenheit', 'wind_speed_unit=mph'] : []),
  ];
  return `${buildConfig.services.forecast}/v1/forecast?${query.join('&')}`;
}

async function fetchForecast(address: string): Promise<Forecast> {
  const forecast = readForecast(await askForJson(address));
  if (!forecast) throw new Error('Weather is not answering right now.');
  return forecast;
}

const degrees = (temperature: number) => `${Math.round(temperature)}°`;

function skyIcon(code: number): HTMLElement {
  const { word, icon } = skyOf(code);
  const picture = makeSpan('weather-icon', icon);
  picture.role = 'img';
  picture.ariaLabel = word;
  return picture;
}

function dayColumn({ day, code, max, min }: ForecastDay): HTMLElement {
  return makeDiv(
    'weather-day',
    makeSpan('weather-day-name', localDateOfKey(day).toLocaleDateString(undefined, { weekday: 'short' })),
    skyIcon(code),
    makeSpan('weather-day-max', degrees(max)),
    ' ',
    makeSpan('weather-day-min', degrees(min)),
  );
}

function renderForecast(config: BlockConfig, forecast: Forecast): HTMLElement {
  const { code, temperature, feelsLike, today, nextDays } = forecast;
  const days = weatherDays(config);
  const shownDays = nextDays.slice(0, Math.max(0, days - 1));
  return makeDiv(
    'weather',
    makeDiv(
      'weather-now wrap-row',
      skyIcon(code),
      makeSpan('weather-degrees', degrees(temperature)),
      makeDiv(
        'weather-words',
        makeDiv('', `${skyOf(code).word} · feels ${degrees(feelsLike)}`),
        makeDiv('weather-place', typeof config.place === 'string' && config.place),
      ),
    ),
    days > 0 &&
      today &&
      makeDiv(
        'weather-today',
        `Today ${degrees(today.max)} / ${degrees(today.min)}`,
        today.rain > 0 && ` · ${today.rain}% rain`,
      ),
    shownDays.length > 0 && makeDiv('weather-days', shownDays.map(dayColumn)),
  );
}

function renderWeatherBlock({ block, saveConfig }: BlockContext): HTMLElement {
  const { id, config } = block;
  if (weatherNeedsPlace(block)) {
    if (!saveConfig) return quietText('No place yet');
    return renderPlaceSearch(id, (place) => saveConfig({ ...place }));
  }
  const address = forecastAddress(config);
  const { data, error } = cachedFetch(address, maxAgeMs, () => fetchForecast(address));
  return data ? renderForecast(config, data) : quietText(error ?? 'Loading the weather…');
}

function weatherSettingsRows({ block, write }: BlockSettingsContext): BlockSettingsRows {
  const { id, config } = block;
  return {
    content: [
      settingsRow(
        'Place',
        [
          typeof config.place === 'string' && makeDiv('weather-chosen', config.place),
          renderPlaceSearch(id, (place) => write({ ...place })),
        ],
        { wide: true },
      ),
      selectRow('Units', unitOf(config), units, (unit) => write({ unit })),
      selectRow('Show', String(weatherDays(config)), weatherSpans, (days) => write({ days: Number(days) })),
    ],
  };
}

/** The weather at a place. */
export const weatherBlock: LateBlockKind = {
  draw: renderWeatherBlock,
  needsSetup: weatherNeedsPlace,
  settings: weatherSettingsRows,
};
