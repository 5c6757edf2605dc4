const { AndroidConfig, withAndroidManifest } = require('expo/config-plugins');

/** Printers and the developer's own server on the shop's network speak plain HTTP, which Android refuses by default. */
module.exports = (config) =>
  withAndroidManifest(config, (manifest) => {
    const application = AndroidConfig.Manifest.getMainApplicationOrThrow(manifest.modResults);
    application.$['android:usesCleartextTraffic'] = 'true';
    return manifest;
  });
