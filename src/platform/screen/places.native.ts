export type { Place } from './places';

/** A device doesn't tell. */
export const notePlaces = () => (): boolean => false;
