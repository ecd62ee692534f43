import type { DayKey } from '#foundation/basic-types.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';

/** The forecast for a day. */
export interface ForecastDay {
  readonly day: DayKey;
  readonly code: number;
  readonly max: number;
  readonly min: number;
  /** The chance of rain in per cent; also 0 when it is not known. */
  readonly rain: number;
}

/** The weather of a place. Each `code` is a weather code of the World Meteorological Organization. */
export interface Forecast {
  readonly code: number;
  readonly temperature: number;
  readonly feelsLike: number;
  readonly today: ForecastDay | undefined;
  readonly nextDays: readonly ForecastDay[];
}

// Each entry covers the codes up to and including its number that no earlier entry covers.
const skies = [
  [0, 'Clear', '☀️'],
  [2, 'Partly cloudy', '⛅'],
  [3, 'Cloudy', '☁️'],
  [48, 'Fog', '🌫️'],
  [57, 'Drizzle', '🌦️'],
  [67, 'Rain', '🌧️'],
  [77, 'Snow', '❄️'],
  [82, 'Showers', '🌦️'],
  [86, 'Snow showers', '🌨️'],
] as const;

/** What the sky looks like, in a word and a picture. */
export function skyOf(code: number): { word: string; icon: string } {
  const [, word, icon] = skies.find(([last]) => code <= last) ?? [0, 'Thunderstorm', '⛈️'];
  return { word, icon };
}

/** How many days a forecast can cover; 0 for the present moment only. */
export const weatherSpans = [
  { id: '0', label: 'Right now' },
  { id: '1', label: 'Today' },
  { id: '3', label: 'Next 3 days' },
  { id: '7', label: 'Next 7 days' },
] as const;

/** How many days a block shows. */
export function weatherDays({ days }: BlockConfig): number {
  return Number(weatherSpans.find(({ id }) => id === String(days))?.id ?? 3);
}

/** Whether a block of weather has no place yet. */
export function weatherNeedsPlace({ config }: { config: BlockConfig }): boolean {
  return !Number.isFinite(config.lat) || !Number.isFinite(config.lon);
}

/** The usual unit of temperature for a language, such as "en-US". */
export function usualTemperatureUnit(language: string): 'c' | 'f' {
  return /-us$|^en-lr$/i.test(language) ? 'f' : 'c';
}

type Fields = Readonly<Record<string, unknown>>;

const fieldsOf = (value: unknown): Fields =>
  typeof value === 'object' && value !== null ? (value as Fields) : {};
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

function readDay(daily: Fields, at: number): ForecastDay | undefined {
  const given = (name: string) => fieldsOf(daily[name])[at];
  const day = given('time');
  const code = given('weather_code');
  const max = given('temperature_2m_max');
  const min = given('temperature_2m_min');
  const rain = given('precipitation_probability_max');
  if (typeof day !== 'string' || !/^\d{4}-\d\d-\d\d$/.test(day)) return undefined;
  if (!isNumber(code) || !isNumber(max) || !isNumber(min)) return undefined;
  return { day, code, max, min, rain: isNumber(rain) ? rain : 0 };
}

/** Reads the answer of the weather service; undefined if it is no forecast. */
export function readForecast(answer: unknown): Forecast | undefined {
  const { current, daily } = fieldsOf(answer);
  const {
    weather_code: code,
    temperature_2m: temperature,
    apparent_temperature: feelsLike,
  } = fieldsOf(current);
  if (!isNumber(code) || !isNumber(temperature) || !isNumber(feelsLike)) return undefined;
  const { time } = fieldsOf(daily);
  const days = Array.isArray(time) ? time.map((_, at) => readDay(fieldsOf(daily), at)) : [];
  const [today, ...nextDays] = days;
  return { code, temperature, feelsLike, today, nextDays: nextDays.filter((day) => day !== undefined) };
}

/** The place of a weather block, as its settings store it. */
export interface WeatherPlace {
  /** Its name with its region and country. */
  readonly place: string;
  readonly lat: number;
  readonly lon: number;
}

/**
 * Reads the answer of the search for places; undefined if it is no answer. Without any matches the service leaves the
 * list out.
 */
export function foundPlaces(answer: unknown): WeatherPlace[] | undefined {
  if (typeof answer !== 'object' || answer === null) return undefined;
  const { results } = fieldsOf(answer);
  return (Array.isArray(results) ? results : []).flatMap((result) => {
    const { name, admin1, country, latitude: lat, longitude: lon } = fieldsOf(result);
    const place = [name, admin1, country].filter((part) => typeof part === 'string' && part).join(', ');
    return place && isNumber(lat) && isNumber(lon) ? [{ place, lat, lon }] : [];
  });
}
