const { withGradleProperties, withProjectBuildGradle } = require('expo/config-plugins');

const VERSIONS = "\napply from: '../plugins/steady-build.gradle'\n";
const MEMORY = { type: 'property', key: 'org.gradle.jvmargs', value: '-Xmx4096m -XX:MaxMetaspaceSize=1024m' };

/** Left to itself, the first release ends for want of memory, or of a repository that doesn't answer. */
module.exports = (config) =>
  withGradleProperties(
    withProjectBuildGradle(config, (gradle) => {
      // The folder may be there from an earlier run.
      gradle.modResults.contents = gradle.modResults.contents.replace(VERSIONS, '') + VERSIONS;
      return gradle;
    }),
    (gradle) => {
      gradle.modResults = [...gradle.modResults.filter(({ key }) => key !== MEMORY.key), MEMORY];
      return gradle;
    },
  );
