const { WarningAggregator, withAppBuildGradle } = require('expo/config-plugins');

const SIGNING = "\napply from: '../../plugins/release-key.gradle'\n";

/** Left to itself, the generated project signs releases with a key that everybody has. */
module.exports = (config) =>
  withAppBuildGradle(config, (gradle) => {
    const hasKey = Boolean(process.env.VESK_ANDROID_KEY_FILE);
    if (!hasKey) {
      WarningAggregator.addWarningAndroid(
        'VESK_ANDROID_KEY_FILE',
        'No key is named, so releases are signed with one that everybody has.',
      );
    }
    // The folder may be there from an earlier run.
    const contents = gradle.modResults.contents.replace(SIGNING, '');
    gradle.modResults.contents = hasKey ? contents + SIGNING : contents;
    return gradle;
  });
