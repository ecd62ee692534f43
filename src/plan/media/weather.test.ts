import { expect, test } from 'vitest';
import { foundPlaces, readForecast, skyOf, usualTemperatureUnit } from './weather.ts';

const current = { weather_code: 2, temperature_2m: 11.4, apparent_temperature: 9.6 };
const daily = {
  time: ['2026-12-25', '2026-12-26', '2026-12-27'],
  weather_code: [3, 61, 0],
  temperature_2m_max: [12, 9, null],
  temperature_2m_min: [4, 2, 1],
  precipitation_probability_max: [null, 80, 0],
};

test('a forecast is read as far as the service knows it', () => {
  expect(readForecast({ current, daily })).toEqual({
    code: 2,
    temperature: 11.4,
    feelsLike: 9.6,
    today: { day: '2026-12-25', code: 3, max: 12, min: 4, rain: 0 },
    nextDays: [{ day: '2026-12-26', code: 61, max: 9, min: 2, rain: 80 }],
  });
  expect(readForecast({ current })).toMatchObject({ today: undefined, nextDays: [] });
});

test('an answer that is no forecast is not read', () => {
  const answers = [null, 'sunny', [], { current: { ...current, temperature_2m: null } }, { error: true }];
  expect(answers.map(readForecast)).toEqual(answers.map(() => undefined));
});

test('places are named by what is known of them', () => {
  const oslo = { name: 'Oslo', admin1: '', country: 'Norway', latitude: 59.9, longitude: 10.7 };
  expect(foundPlaces({ results: [oslo, { name: 'Nowhere' }] })).toEqual([
    { place: 'Oslo, Norway', lat: 59.9, lon: 10.7 },
  ]);
  expect([foundPlaces({}), foundPlaces(undefined)]).toEqual([[], undefined]);
});

test('every code of the sky has a word, and temperatures the unit of the country', () => {
  const words = [0, 1, 3, 45, 55, 65, 75, 81, 86, 95].map((code) => skyOf(code).word);
  expect(words.join(', ')).toBe(
    'Clear, Partly cloudy, Cloudy, Fog, Drizzle, Rain, Snow, Showers, Snow showers, Thunderstorm',
  );
  expect(['en-US', 'es-us', 'en-LR', 'en-GB', 'de'].map(usualTemperatureUnit)).toEqual([
    'f',
    'f',
    'f',
    'c',
    'c',
  ]);
});
