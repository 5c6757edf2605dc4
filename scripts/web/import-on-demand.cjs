const importAsBefore = require('expo/internal/async-require-module');

/** What `import()` becomes in the browser: it loads all files of the module, then starts it. */
module.exports = Object.assign(importOnDemand, importAsBefore);

const loading = new Map();
const loaded = new Set();

function importOnDemand(id, files, name) {
  const { needs, waitsForUse } = files?.[id] ?? {};
  // It came with the page, or this is a development build.
  if (!needs) return importAsBefore(id, files, name);
  const start = () => require.importAll(id);
  if (needs.every((file) => loaded.has(file))) {
    const module = start();
    // The router shows a screen that is there already at once, without a moment of nothing.
    return Object.assign(Promise.resolve(module), { _result: module });
  }
  // A module that is started before all of its files are there fails for good.
  const load = () => Promise.all(needs.map(loadOnce)).then(start);
  // biome-ignore lint/suspicious/noThenProperty: nothing may be loaded before somebody waits for it
  return waitsForUse ? { then: (...callbacks) => load().then(...callbacks) } : load();
}

function loadOnce(file) {
  if (!loading.has(file)) {
    const script = document.createElement('script');
    script.src = file;
    const arrival = new Promise((resolve, reject) => {
      script.onload = resolve;
      script.onerror = () => reject(new Error(`${file} could not be loaded.`));
    });
    loading.set(
      file,
      arrival.then(
        () => loaded.add(file),
        (error) => {
          loading.delete(file);
          throw error;
        },
      ),
    );
    document.head.append(script);
  }
  return loading.get(file);
}
