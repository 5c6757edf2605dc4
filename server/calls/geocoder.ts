/*
 * Answers place lookups from a fixed list of town centres: coordinates give the nearest town
 * within reach, and text gives a town whose name occurs in it.
 */
import { haversineMeters, TOWN_CENTRES } from '../../src/lib/location/places';
import type { Router } from '../http/router';

const REACH_METERS = 80_000;

/**
 * Each word of the key gets a capital, so 'new town' is shown as 'New Town'.
 */
const TOWNS = [...TOWN_CENTRES].map(([key, centre]) => ({
  key,
  centre,
  name: key.replace(/\b\w/g, (letter) => letter.toUpperCase()),
}));

/** Stands in for the geocoding service, which is public. It knows Ghana's larger towns and no street. */
export function geocoderCalls(routes: Router): void {
  routes.get('/geocoder/reverse', ({ query }) => {
    const at = { latitude: Number(query.get('lat')), longitude: Number(query.get('lon')) };
    // Distance is cut off before sorting, so a point over 80 km from every centre finds no town.
    const [nearest] = TOWNS.map(({ name, centre }) => ({ name, meters: haversineMeters(at, centre) }))
      .filter(({ meters }) => meters <= REACH_METERS)
      .sort((a, b) => a.meters - b.meters);
    return nearest
      ? { address: { city: nearest.name, country: 'Ghana', country_code: 'gh' } }
      : { error: 'Unable to geocode' };
  });

  routes.get('/geocoder/search', ({ query }) => {
    // Spaces around the text and the key make whole words match: 'Accra, Ghana' becomes ' accra
    // ghana '.
    const words = ` ${query
      .get('q')
      ?.toLowerCase()
      .replace(/[^a-z-]+/g, ' ')} `;
    // If several towns are named, the one latest in the list wins.
    const town = TOWNS.findLast(({ key }) => words.includes(` ${key} `));
    return town
      ? [{ lat: String(town.centre.latitude), lon: String(town.centre.longitude), display_name: town.name }]
      : [];
  });
}
