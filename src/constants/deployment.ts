/**
 * Where the system is deployed. Every value is fixed when the application is built; whoever builds for an
 * installation of their own sets these variables. The defaults are reserved names that reach nobody.
 *
 * The bundler replaces each `process.env.EXPO_PUBLIC_…` where it stands in full, so none may be read by a computed name.
 */
const list = (text: string): string[] =>
  text
    .split(',')
    .map((entry) => entry.trim())
    .filter(Boolean);

/** The explicit address of the REST server; blank leaves the choice to the environment. */
export const BUILD_API_URL = process.env.EXPO_PUBLIC_API_URL ?? '';
/** "production", "staging" or "development". */
export const BUILD_ENVIRONMENT = process.env.EXPO_PUBLIC_APP_ENV ?? '';

export const PRODUCTION_API_URL = process.env.EXPO_PUBLIC_PRODUCTION_API_URL || 'https://api.vesk.example';
export const STAGING_API_URL = process.env.EXPO_PUBLIC_STAGING_API_URL || 'https://api.vesk-staging.example';
export const DEVELOPMENT_API_URL = process.env.EXPO_PUBLIC_DEVELOPMENT_API_URL || STAGING_API_URL;

/** Holds the staging servers and the staging web app. Never a subdomain of a live domain. */
export const STAGING_DOMAIN = process.env.EXPO_PUBLIC_STAGING_DOMAIN || 'vesk-staging.example';
/** The maker's domain and the product's. */
export const LIVE_WEB_DOMAINS = list(process.env.EXPO_PUBLIC_LIVE_WEB_DOMAINS || 'quarvel.example,vesk.example');

/** Origins of the staff console that may hand a session to a framed page. */
export const STAFF_CONSOLE_ORIGINS = list(
  process.env.EXPO_PUBLIC_STAFF_CONSOLE_ORIGINS || 'https://console.quarvel.example',
);

/** Error collector, as `https://<public key>@<host>/errors/1`; without it nothing is reported. */
export const ERROR_REPORT_URL = (process.env.EXPO_PUBLIC_ERROR_REPORT_URL ?? '').trim();

/** The site that lists the releases, and the domain of the file store to which its links to a package lead. */
export const RELEASE_SITE_HOST = process.env.EXPO_PUBLIC_RELEASE_SITE_HOST || 'code.example';
export const RELEASE_STORAGE_DOMAIN = process.env.EXPO_PUBLIC_RELEASE_STORAGE_DOMAIN || 'release-files.example';

/** Where a server on the developer's own machine listens. */
export const LOCAL_SERVER_PORT = 3001;

/** Public pages outside the system that tell whether there is any internet. Without them nobody is asked. */
export const INTERNET_CHECK_URLS = list(process.env.EXPO_PUBLIC_INTERNET_CHECK_URLS ?? '');

/** A Nominatim service, which turns positions into addresses and back; blank means `/geocoder` of the REST server. */
export const GEOCODER_URL = process.env.EXPO_PUBLIC_GEOCODER_URL ?? '';

/** Where the image host takes signed uploads; blank means `/image-host/upload` of the REST server. */
export const IMAGE_HOST_UPLOAD_URL = process.env.EXPO_PUBLIC_IMAGE_HOST_UPLOAD_URL ?? '';
/** Of the account at the image host, for a grant that names none. */
export const IMAGE_HOST_PUBLIC_KEY = process.env.EXPO_PUBLIC_IMAGE_HOST_PUBLIC_KEY ?? '';

/** Where the web app is served; installer packages lie below it. */
export const PRODUCTION_WEB_ORIGIN = process.env.EXPO_PUBLIC_PRODUCTION_WEB_ORIGIN || 'https://app.vesk.example';
export const STAGING_WEB_ORIGIN = process.env.EXPO_PUBLIC_STAGING_WEB_ORIGIN || `https://app.${STAGING_DOMAIN}`;

/** Where people get the application by hand; blank means `/download` of the web app, on Android the package itself. */
export const DOWNLOAD_PAGE_URL = process.env.EXPO_PUBLIC_DOWNLOAD_PAGE_URL ?? '';
/** The list of the newest releases; blank means `/versions.json` of the REST server. */
export const VERSIONS_JSON_URL = process.env.EXPO_PUBLIC_VERSIONS_JSON_URL ?? '';
/** The server's own address of the Android package, for a release that names none. May stay blank. */
export const API_APK_DOWNLOAD_URL = process.env.EXPO_PUBLIC_APK_DOWNLOAD_URL ?? '';

/** Only for an installation that doesn't report its own id. */
export const PRODUCTION_APPLICATION_ID = process.env.EXPO_PUBLIC_PRODUCTION_APPLICATION_ID || 'com.example.veskpos';
export const STAGING_APPLICATION_ID = process.env.EXPO_PUBLIC_STAGING_APPLICATION_ID || 'com.example.veskpos.staging';

/** A search of the maps service, to which a pin's coordinates are added. */
export const CUSTOMER_MAPS_URL_PREFIX =
  process.env.EXPO_PUBLIC_MAPS_SEARCH_URL || 'https://www.google.com/maps/search/?api=1&query=';

/**
 * Pictures of the streets for the map of visits, as an address with {z}, {x} and {y}, and whose they are. Without an
 * address the map shows its pins to scale and fetches nothing.
 */
export const MAP_TILE_URL = process.env.EXPO_PUBLIC_MAP_TILE_URL ?? '';
export const MAP_ATTRIBUTION = process.env.EXPO_PUBLIC_MAP_ATTRIBUTION ?? '';

/** The project at the push service for which tokens are issued. Without one the device gets no pushes. */
export const PUSH_PROJECT_ID = process.env.EXPO_PUBLIC_PUSH_PROJECT_ID ?? '';
