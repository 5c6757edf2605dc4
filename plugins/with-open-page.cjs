const { AndroidConfig, withAndroidManifest } = require('expo/config-plugins');

/** Some scanners count as a joystick. When one connects, Android would start the application's page anew. */
module.exports = (config) =>
  withAndroidManifest(config, (manifest) => {
    const { $: page } = AndroidConfig.Manifest.getMainActivityOrThrow(manifest.modResults);
    const changes = new Set(page['android:configChanges']?.split('|')).add('navigation');
    page['android:configChanges'] = [...changes].join('|');
    return manifest;
  });
