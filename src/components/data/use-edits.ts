import { useState } from 'react';
import { type Changes, changesSince, hasChanges, isSame, laidOver } from '@/lib/values/changes';
import { useLeaveQuestion } from '../navigation/use-leave-question';

/** What was typed, with what the person saw there then. */
interface Touched<Fields> {
  seen: Partial<Fields>;
  typed: Partial<Fields>;
}

export interface Edits<Fields extends object> {
  /** The newest reading, with what was typed on top. */
  over(key: string, now: Fields): Fields;
  change(key: string, now: Fields, fields: Partial<Fields>): void;
  /** For a service: what a colleague has changed beside it stays. */
  changes(key: string): Changes<Fields>;
  /** After a save, by the `edits` that it was begun with: what was typed since then isn't saved, and stays. */
  drop(...keys: string[]): void;
  isUnsaved: boolean;
  /** Which keys hold something that isn't saved. */
  unsaved: readonly string[];
}

/**
 * Holds what was typed and nothing else, by what it is about: a rep and a month, an outlet and a unit. Whatever is read
 * anew shows at once where nobody typed. Call it in the page: a tab or card that isn't shown is unmounted. What belongs
 * together is one field.
 */
export function useEdits<Fields extends object>(message = 'Some changes aren’t saved yet.'): Edits<Fields> {
  const [held, setHeld] = useState<Readonly<Record<string, Touched<Fields>>>>({});
  const changes = (key: string): Changes<Fields> => {
    const { seen = {}, typed = {} } = held[key] ?? {};
    return changesSince(seen, typed);
  };
  const unsaved = Object.keys(held).filter((key) => hasChanges(changes(key)));
  const isUnsaved = unsaved.length > 0;
  useLeaveQuestion({ isAsked: isUnsaved, message, drop: () => setHeld({}) });
  return {
    isUnsaved,
    unsaved,
    changes,
    over: (key, now) => laidOver(now, changes(key)),
    change: (key, now, fields) =>
      setHeld((all) => {
        const { seen, typed } = all[key] ?? { seen: {}, typed: {} };
        return { ...all, [key]: { seen: { ...pick(now, fields), ...seen }, typed: { ...typed, ...fields } } };
      }),
    drop: (...keys) =>
      setHeld((all) => ({ ...all, ...Object.fromEntries(keys.map((key) => [key, typedSince(held[key], all[key])])) })),
  };
}

const pick = <Fields extends object>(now: Fields, fields: Partial<Fields>): Partial<Fields> =>
  Object.fromEntries(Object.keys(fields).map((field) => [field, Reflect.get(now, field)])) as Partial<Fields>;

function typedSince<Fields extends object>(
  saved: Touched<Fields> = { seen: {}, typed: {} },
  now: Touched<Fields> = saved,
): Touched<Fields> {
  const isSaved = (field: string, value: unknown) =>
    field in saved.typed && isSame(Reflect.get(saved.typed, field), value);
  const typed = Object.fromEntries(
    Object.entries(now.typed).filter(([field, value]) => !isSaved(field, value)),
  ) as Partial<Fields>;
  return {
    seen: Object.fromEntries(
      Object.keys(typed).map((field) => [field, Reflect.get({ ...now.seen, ...saved.typed }, field)]),
    ) as Partial<Fields>,
    typed,
  };
}
