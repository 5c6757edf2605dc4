declare global {
  var __ExpoImportMetaRegistry: { url: string } | undefined;
}

/** The bundler reads `import.meta` from here. In a page the framework sets it up, in a worker nobody does. */
globalThis.__ExpoImportMetaRegistry ??= { url: self.location.href };

export {};
