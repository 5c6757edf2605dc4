export type { Place } from './places';

/** A device tells only what was touched, which is what the person saw there. */
export const isStillAt = (): boolean => false;

export const notePlaces = () => (): boolean => false;
