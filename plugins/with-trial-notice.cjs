let isSaid = false;

/** Whoever builds for shops would otherwise learn it from them. Expo reads its configuration several times. */
module.exports = (config) => {
  const { EXPO_PUBLIC_API_URL: server, EXPO_PUBLIC_APP_ENV: environment } = process.env;
  if (server && !environment && !isSaid) {
    console.warn(
      'EXPO_PUBLIC_APP_ENV is not set, so this is a trial build: it issues no real tax stamps, and follows trial releases.',
    );
    isSaid = true;
  }
  return config;
};
