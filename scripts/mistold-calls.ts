interface ServedCall {
  method: string;
  pattern: string;
}

const METHOD = '(GET|POST|PUT|PATCH|DELETE)\\b';
const NAMED = new RegExp(`(?:\`|^// )(?:${METHOD}\` and \`)?(?:${METHOD} ?)?…?((?:/(?:\\{[^}]+\\}|[\\w.-]+))*)`, 'gm');
/** Pages and pictures: a browser opens them, and no call answers. */
const IS_FILE = /^\/media\/(demo|uploads)|\.html$/;

const plain = (path: string) => path.replace(/\{[^}]+\}|:\w+/g, '{}');

/** `/a/b`, then `/a`. */
const withThoseAbove = (path: string): string[] =>
  path ? [path, ...withThoseAbove(path.slice(0, path.lastIndexOf('/')))] : [];

/**
 * Whoever builds the real server has `server/README.md` to go by: it tells of every call that the local one answers, and
 * of no other. It is read as people read it: `/b` or `…/b` may stand below the latest path of the chapter that has such a
 * call, `GET` alone is about that path, and a path alone goes by the method before it.
 */
export function mistoldCalls(page: string, served: readonly ServedCall[]): string[] {
  const calls = new Map(served.map(({ method, pattern }) => [`${method} ${plain(pattern)}`, `${method} ${pattern}`]));
  const starts = new Set(served.flatMap(({ pattern }) => withThoseAbove(plain(pattern))));
  const told = new Set<string>();
  const gone: string[] = [];
  for (const chapter of page.split(/^## /m)) {
    let above: string[] = [];
    let methods = ['GET'];
    for (const [text, first, method, path = ''] of chapter.matchAll(NAMED)) {
      if ((!method && !path) || IS_FILE.test(path)) continue;
      if (method) methods = first ? [first, method] : [method];
      const below = (place: string) => place + plain(path);
      const call = [...above, ''].map(below).find((place) => methods.every((one) => calls.has(`${one} ${place}`)));
      const start = method ? undefined : ['', ...above].map(below).find((place) => starts.has(place));
      const place = call ?? start;
      if (place) above = [...withThoseAbove(place), ...above];
      // "each with `GET` and `PUT`:" is about what follows.
      else if (path || !first)
        gone.push(`server/README.md tells of ${text.replace(/`|^\/\/ /g, '')}, which the server doesn't answer`);
      if (call) for (const one of methods) told.add(`${one} ${call}`);
    }
  }
  const untold = [...calls].flatMap(([call, name]) => (told.has(call) ? [] : `server/README.md lacks ${name}`));
  return [...gone, ...untold];
}
