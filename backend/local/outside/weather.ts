/*
 * Answers a search for places and a request for their forecast without any weather data. The
 * search returns coordinates from a fixed table, and a client sends these back to get a forecast.
 * The weather is computed from the day and the coordinates alone, so nothing is stored and
 * repeated requests on one day agree.
 */
import { type Call, json, type Routes } from '../exchange.ts';

/** Places with weather: their name, region and country, and their latitude and longitude. */
const places = [
  ['Amsterdam', 'North Holland', 'Netherlands', 52.37, 4.89],
  ['Berlin', 'State of Berlin', 'Germany', 52.52, 13.41],
  ['Boston', 'Massachusetts', 'United States', 42.36, -71.06],
  ['Cape Town', 'Western Cape', 'South Africa', -33.93, 18.42],
  ['Denver', 'Colorado', 'United States', 39.74, -104.98],
  ['London', 'England', 'United Kingdom', 51.51, -0.13],
  ['London', 'Ontario', 'Canada', 42.98, -81.23],
  ['Longyearbyen', 'Svalbard', 'Norway', 78.22, 15.65],
  ['Madrid', 'Madrid', 'Spain', 40.42, -3.7],
  ['New York', 'New York', 'United States', 40.71, -74.01],
  ['Paris', 'Île-de-France', 'France', 48.85, 2.35],
  ['Salt Lake City', 'Utah', 'United States', 40.76, -111.89],
  ['San Francisco', 'California', 'United States', 37.77, -122.42],
  ['Singapore', '', 'Singapore', 1.29, 103.85],
  ['Sydney', 'New South Wales', 'Australia', -33.87, 151.21],
  ['Tokyo', 'Tokyo', 'Japan', 35.69, 139.69],
] as const;

/**
 * Matches the start of a name and ignores case, so `lon` finds both Londons and Longyearbyen, in
 * the order of the table. Without a name, every place matches and `count` alone limits the list.
 */
function findPlaces({ query }: Call) {
  const typed = (query.get('name') ?? '').toLowerCase();
  const results = places
    .filter(([name]) => name.toLowerCase().startsWith(typed))
    .slice(0, Number(query.get('count') ?? 10))
    .map(([name, admin1, country, latitude, longitude]) => ({
      name,
      ...(admin1 && { admin1 }),
      country,
      latitude,
      longitude,
    }));
  // Without a match, the real service leaves the list out, too.
  return json(results.length > 0 ? { results } : {});
}

/**
 * The weather codes to choose from. A code that is listed twice comes up for twice as wide a range
 * of `chance`.
 */
const skies = [0, 1, 2, 3, 3, 45, 51, 61, 80, 71];

/** Weather that stays the same for a place and a day, warmer towards the equator. */
function weatherOn(day: Date, latitude: number, longitude: number) {
  // The sine gives a repeatable number from 0 to 1 that differs between days and places.
  const chance = Math.abs(Math.sin(day.getTime() / 86_400_000 + latitude * 12.9 + longitude * 78.2));
  // A chance of 0.72 picks index 7, which is code 61. A chance of exactly 1 would point past the
  // end, hence the fallback.
  const code = skies[Math.floor(chance * skies.length)] ?? 0;
  // At a latitude of 44, this gives 10 to 16 degrees. The minimum is then 5 to 9 degrees lower.
  const max = 30 - Math.abs(latitude) / 2.2 + chance * 6;
  return { code: code === 71 && max > 3 ? 80 : code, max, min: max - 5 - chance * 4, chance };
}

function forecast({ query }: Call) {
  const latitude = Number(query.get('latitude'));
  const longitude = Number(query.get('longitude'));
  const days = Number(query.get('forecast_days') ?? 7);
  // A missing latitude would turn into 0, a valid value, so its presence is tested separately. The
  // range of days is negated as a whole so that NaN is refused, too.
  if (!query.has('latitude') || Math.abs(latitude) > 90 || !(days >= 1 && days <= 16)) {
    return json({ error: true, reason: 'Parameter out of range.' }, 400);
  }
  const inUnit = (degrees: number) =>
    Math.round((query.get('temperature_unit') === 'fahrenheit' ? degrees * 1.8 + 32 : degrees) * 10) / 10;
  // Starting at midnight UTC keeps the weather the same all day, and whole days added to it stay
  // at midnight.
  const today = new Date().setUTCHours(0, 0, 0, 0);
  const dates = Array.from({ length: days }, (_, at) => new Date(today + at * 86_400_000));
  const weather = dates.map((day) => weatherOn(day, latitude, longitude));
  const [now = weatherOn(new Date(today), latitude, longitude)] = weather;
  // The current weather is derived from the first day's maximum. For rain, code 61 with a chance
  // of 0.72 gives 82 percent, while codes up to 50 give 0.
  return json({
    current: {
      temperature_2m: inUnit(now.max - 2),
      apparent_temperature: inUnit(now.max - 3.6),
      weather_code: now.code,
      wind_speed_10m: 11,
    },
    daily: {
      time: dates.map((day) => day.toISOString().slice(0, 10)),
      weather_code: weather.map(({ code }) => code),
      temperature_2m_max: weather.map(({ max }) => inUnit(max)),
      temperature_2m_min: weather.map(({ min }) => inUnit(min)),
      // The real service has no value for the far north and south.
      precipitation_probability_max: weather.map(({ code, chance }) =>
        Math.abs(latitude) > 66 ? null : code > 50 ? Math.round(50 + chance * 45) : 0,
      ),
    },
  });
}

/** The search for places, and their forecasts. */
export const weatherRoutes: Routes = {
  'GET /outside/geocoding/v1/search': findPlaces,
  'GET /outside/forecast/v1/forecast': forecast,
};
