import { useState } from 'react';

/** What was there last: a choice that an answer brings must not go while the next answer is awaited. */
export function useLast<T>(value: T | undefined): T | undefined {
  const [last, setLast] = useState(value);
  if (value !== undefined && value !== last) setLast(value);
  return value ?? last;
}
