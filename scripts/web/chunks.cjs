const serializer = require('@expo/metro-config/build/serializer/serializeChunks');
const { precomputeChunkFilenames } = require('@expo/metro-config/build/serializer/computeChunkFilenames');
const { groupModules } = require('./chunk-groups.cjs');

const IMPORT_MODULE = 'expo/internal/async-require-module';
const IMPORT_ON_DEMAND = require.resolve('./import-on-demand.cjs');

/**
 * How the browser's code is cut into files. Left to itself, the bundler puts every module that two screens share into one
 * file that the first screen waits for: each new feature would slow down the start of all. Here the page begins with what
 * the first screen needs, and every other screen names the files to load before it opens.
 */
exports.withWebChunks = (config, { firstScreen }) => {
  const isFirst = (path) => firstScreen.some((route) => withSlashes(path).endsWith(`/${route}`));
  const serializeAsBefore = serializer.graphToSerialAssetsAsync;
  serializer.graphToSerialAssetsAsync = async (metro, settings, entryFile, preModules, graph, options) => {
    const result = await serializeAsBefore(metro, settings, entryFile, preModules, graph, options);
    if (graph.transformOptions.platform !== 'web' || !settings.splitChunks) return result;
    const chunks = cutIntoChunks(entryFile, preModules, graph, options, isFirst);
    const names = precomputeChunkFilenames({
      chunks,
      chunksByPath: new Map(),
      serializerConfig: metro.serializer,
      recomputeChunkNames: true,
    });
    const scripts = await Promise.all(
      [...chunks].map((chunk) => chunk.serializeToAssetsAsync(metro.serializer, new Map(), names, settings)),
    );
    const others = result.artifacts.filter(({ type }) => type !== 'js' && type !== 'map');
    return { ...result, artifacts: [...scripts.flat(), ...others] };
  };

  const resolveAsBefore = config.resolver.resolveRequest;
  config.resolver.resolveRequest = (context, name, platform) => {
    const isOurs = platform === 'web' && name === IMPORT_MODULE && context.originModulePath !== IMPORT_ON_DEMAND;
    if (isOurs) return { type: 'sourceFile', filePath: IMPORT_ON_DEMAND };
    return (resolveAsBefore ?? context.resolveRequest)(context, name, platform);
  };
  return config;
};

function cutIntoChunks(entryFile, preModules, graph, options, isFirst) {
  numberModules(graph, options);
  const workers = new Set();
  const screens = new Set();
  const isNeededAtOnce = (path, asyncType) => {
    if (!asyncType || (asyncType !== 'worker' && isFirst(path))) return true;
    (asyncType === 'worker' ? workers : screens).add(path);
    return false;
  };
  const first = reach(graph, entryFile, isNeededAtOnce);
  const needs = new Map();
  // Grows on the way: what is loaded on demand can ask for more.
  for (const screen of screens) {
    const modules = reach(graph, screen, isNeededAtOnce);
    needs.set(screen, new Set([...modules].filter((module) => !first.has(module))));
  }

  /** What to load before a module that is asked for on demand. */
  const filesFor = new Map([...screens].map((screen) => [screen, []]));
  const chunk = (name, modules, kind) => new WebChunk(name, modules, graph, options, kind, filesFor);

  const libraries = chunk('/libraries.js', [...first].filter(isLibrary), { isVendor: true });
  for (const module of preModules) libraries.preModules.add(module);
  const entry = chunk(
    entryFile,
    [...first].filter((module) => !isLibrary(module)),
    { isEntry: true },
  );
  entry.requiredChunks.add(libraries);
  const chunks = new Set([libraries, entry]);

  for (const { users, modules } of groupModules(needs, codeSize)) {
    const name = users.size === 1 ? [...users][0] : '/shared.js';
    const file = chunk(name, modules, { isAsync: true });
    chunks.add(file);
    for (const user of users) filesFor.get(user).push(file);
  }
  for (const path of workers) {
    const worker = chunk(
      path,
      reach(graph, path, () => true),
      { isAsync: true, isEntry: true },
    );
    for (const module of preModules) worker.preModules.add(module);
    worker.seal();
    chunks.add(worker);
    filesFor.set(path, worker);
  }
  return chunks;
}

/** Windows writes paths with backslashes. */
const withSlashes = (path) => path.replaceAll('\\', '/');

const isLibrary = ({ path }) => withSlashes(path).includes('/node_modules/');

/** Libraries first: their file then stays the same from release to release, and is not fetched again. */
function numberModules(graph, options) {
  const modules = [...graph.dependencies.values()].sort((a, b) => (a.path < b.path ? -1 : 1));
  for (const { path } of modules.filter(isLibrary)) options.createModuleId(path);
  for (const { path } of modules) options.createModuleId(path);
}

/** The module and all that it can't start without. */
function reach(graph, start, isNeededAtOnce) {
  const found = new Set();
  const open = [start];
  while (open.length > 0) {
    const module = graph.dependencies.get(open.pop());
    if (!module || found.has(module)) continue;
    found.add(module);
    for (const { absolutePath, data } of module.dependencies.values()) {
      if (absolutePath && isNeededAtOnce(absolutePath, data.data.asyncType)) open.push(absolutePath);
    }
  }
  return found;
}

const codeSize = ({ output }) => output.reduce((sum, { data }) => sum + (data.code?.length ?? 0), 0);

class WebChunk extends serializer.Chunk {
  constructor(name, modules, graph, options, { isAsync = false, isVendor = false, isEntry = false }, filesFor) {
    super(name, modules, graph, options, isAsync, isVendor, isEntry);
    this.filesFor = filesFor;
  }

  /** What this file's modules ask for on demand. */
  demands() {
    return [...this.deps].flatMap((module) =>
      [...module.dependencies.values()]
        .filter(({ absolutePath, data }) => data.data.asyncType && this.filesFor.has(absolutePath))
        .map(({ absolutePath }) => ({ path: absolutePath, files: this.filesFor.get(absolutePath), from: module.path })),
    );
  }

  /** A file's name changes with the names that stand in it. */
  getAsyncChunkTargets() {
    return new Set(this.demands().flatMap(({ files }) => files));
  }

  getComputedPathsForAsyncDependencies(_chunksByPath, names) {
    const address = (file) => `/${names.get(file)}`;
    return Object.fromEntries(
      this.demands().map(({ path, files, from }) => {
        if (!Array.isArray(files)) return [path, address(files)];
        // At its start the router asks for every layout, and looks whether settings are there already.
        const waitsForUse = from.includes('?ctx=') || undefined;
        return [path, { needs: files.map(address), waitsForUse }];
      }),
    );
  }
}
