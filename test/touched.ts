import { type Changes, changesSince } from '@/lib/values/changes';

/** What somebody touched in a form that the test doesn't open. A null counts as well. */
export const touched = <Fields extends object>(fields: Fields): Changes<Fields> =>
  changesSince(Object.fromEntries(Object.keys(fields).map((field) => [field, Symbol(field)])), fields);
