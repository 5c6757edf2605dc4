/*
 * Serves the channels, categories and open markets that merchants pick from, and checks picks that
 * come back in a request body. The served lists and the check share CHANNELS and MARKETS, so a new
 * channel or market is offered and accepted at once.
 */
import { CHANNELS, fieldsOf, LEAVES, SCHEMA_VERSION } from '../books/catalog/taxonomy';
import { badRequest, notFound } from '../http/errors';
import type { Input } from '../http/input';
import type { Router } from '../http/router';
import { COUNTRIES } from './outlets/countries';

/**
 * The id is made from the name: "Makola Market" becomes "makola-market". Two markets must not
 * share a name, even across countries, and renaming one changes the id that outlets may have
 * saved. A country missing from COUNTRIES gives a null country_name.
 */
const market = (country_code: string, name: string, region: string) => ({
  id: name.toLowerCase().replaceAll(/\W+/g, '-'),
  name,
  region,
  country_code,
  country_name: COUNTRIES.find(({ code }) => code === country_code)?.name ?? null,
});

const MARKETS = [
  market('GH', 'Makola Market', 'Greater Accra'),
  market('GH', 'Kaneshie Market', 'Greater Accra'),
  market('GH', 'Madina Market', 'Greater Accra'),
  market('GH', 'Kejetia Market', 'Ashanti'),
  market('GH', 'Kotokuraba Market', 'Central'),
  market('GH', 'Takoradi Market Circle', 'Western'),
  market('GH', 'Tamale Central Market', 'Northern'),
  market('NG', 'Balogun Market', 'Lagos'),
  market('NG', 'Onitsha Main Market', 'Anambra'),
  market('CI', 'Adjame Market', 'Abidjan'),
  market('SN', 'Sandaga Market', 'Dakar'),
  market('BJ', 'Dantokpa Market', 'Littoral'),
  market('TG', 'Assigame Market', 'Maritime'),
  market('CM', 'Mokolo Market', 'Centre'),
];

/** What every merchant chooses from. Nothing of it is anybody's own, so it needs no session. */
export function platformCalls(routes: Router): void {
  routes.get('/platform-catalog/channels', () => ({ channels: CHANNELS }));
  routes.get('/platform-catalog/categories', () => ({ categories: CHANNELS }));

  routes.get('/platform-catalog/leaves', () => ({ leaves: LEAVES }));
  // An unknown channel gives an empty list, whereas an unknown leaf in the schema call is a 404.
  const ofChannel = (id: string | undefined) => LEAVES.filter(({ channel_id }) => channel_id === id);
  routes.get('/platform-catalog/channels/:channelId/leaves', ({ params }) => ({ leaves: ofChannel(params.channelId) }));
  routes.get('/platform-catalog/categories/:channelId/subcategories', ({ params }) => ({
    subcategories: ofChannel(params.channelId),
  }));
  routes.get('/platform-catalog/subcategories/:leafId/schema', ({ params }) => {
    const fields = fieldsOf(String(params.leafId));
    if (!fields) throw notFound('There is no such category.');
    return { schema_version: SCHEMA_VERSION, fields };
  });

  routes.get('/open-markets', ({ query }) => {
    const country = query.get('country_code');
    // No country means every market. The match is exact, so "gh" finds none.
    return { markets: MARKETS.filter(({ country_code }) => !country || country_code === country) };
  });
}

/**
 * Keys are the body's own column names; a column added here is checked without further code.
 */
const CHOICES: Record<string, readonly unknown[]> = {
  platform_channel_id: CHANNELS.map(({ id }) => id),
  store_type_scope: ['open_market', 'standalone', 'mall', 'other'],
  open_market_id: MARKETS.map(({ id }) => id),
};

/** Refuses a channel, a setting or a market that isn't on offer. */
export function checkCategory(body: Input): void {
  for (const [column, choices] of Object.entries(CHOICES)) {
    // Null and missing values pass, so a choice can be cleared. The first bad column throws, so
    // the error names just one.
    if (body[column] != null && !choices.includes(body[column])) {
      throw badRequest('That choice is not on offer. Choose again.', { errors: { [column]: 'unknown' } });
    }
  }
}
