import { tellMissing } from './outside';

/** By the names under which the application asks for them. */
export type ModuleTable = Record<string, object | null>;

const quietModules = new WeakSet<object>();

/** From what such a module doesn't name nobody needs an answer. */
export function quiet(module: object): object {
  quietModules.add(module);
  return module;
}

export const idle = (...names: string[]): ModuleTable => Object.fromEntries(names.map((name) => [name, quiet({})]));

/** Modules that phones lack, too. */
export const absent = (...names: string[]): ModuleTable => Object.fromEntries(names.map((name) => [name, null]));

export const constants = (values: object) => ({ getConstants: () => values });

/** Whatever else the application calls of a module does nothing, and is told of: it may need an answer. */
const withTheRest = (name: string, module: object): object =>
  new Proxy(module, {
    get(target, key) {
      if (key in target || typeof key === 'symbol' || key === 'then' || key === 'toJSON')
        return Reflect.get(target, key);
      return () => {
        if (!quietModules.has(target) && !/Listeners?$/.test(key)) tellMissing(`${name}.${key}`);
        return Promise.resolve(null);
      };
    },
  });

/** Finds modules by name, and tells of those that the table lacks. */
export function moduleFinder(table: ModuleTable): (name: string) => object | null {
  const found = new Map<string, object | null>();
  return (name) => {
    if (!found.has(name)) {
      if (!(name in table)) tellMissing(`the native module ${name}`);
      const module = table[name];
      found.set(name, module ? withTheRest(name, module) : null);
    }
    return found.get(name) ?? null;
  };
}
