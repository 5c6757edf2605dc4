const { getDefaultConfig } = require('expo/metro-config');
const { withWebChunks } = require('./scripts/web/chunks.cjs');

const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push('wasm', 'woff2');

module.exports = withWebChunks(config, {
  // What stands between an empty browser and its first screen comes with the page; the rest when it is asked for.
  firstScreen: ['routes/_layout.tsx', 'routes/index.tsx', 'routes/auth/_layout.tsx', 'routes/auth/welcome.tsx'],
});
