const { getDefaultConfig } = require('expo/metro-config');
const { withWebChunks } = require('./scripts/web/chunks.cjs');

const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push('wasm', 'woff2');

module.exports = withWebChunks(config, {
  firstScreen: ['routes/_layout.tsx', 'routes/index.tsx', 'routes/auth/_layout.tsx', 'routes/auth/welcome.tsx'],
});
