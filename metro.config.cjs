const { join } = require('node:path');
const { buildSync } = require('esbuild');
const { getDefaultConfig } = require('expo/metro-config');
const { withWebChunks } = require('./scripts/web/chunks.cjs');

const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push('wasm', 'woff2');
// These values are written into the code, and a file that was kept from another build would bring back its own.
const named = Object.entries(process.env).filter(([name]) => name.startsWith('EXPO_PUBLIC_'));
if (named.length > 0) config.cacheVersion = JSON.stringify(named.sort());

// Metro takes packages whole, and of these a tenth is used.
const KIT = join(__dirname, 'src/lib/diagnostics/sentry.ts');
const USED_OF_KIT = join(__dirname, 'node_modules/.cache/sentry.js');
buildSync({ entryPoints: [KIT], outfile: USED_OF_KIT, bundle: true, format: 'esm' });
config.resolver.resolveRequest = (context, name, platform) => {
  const resolved = context.resolveRequest(context, name, platform);
  return resolved.filePath === KIT ? { type: 'sourceFile', filePath: USED_OF_KIT } : resolved;
};

module.exports = withWebChunks(config, {
  // What stands between an empty browser and its first screen comes with the page; the rest when it is asked for.
  firstScreen: ['routes/_layout.tsx', 'routes/index.tsx', 'routes/auth/_layout.tsx', 'routes/auth/welcome.tsx'],
});
