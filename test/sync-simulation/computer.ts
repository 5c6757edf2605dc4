import type { Line } from './faults';
import type { Person } from './till';

export const DB_FILE = 'qivo_pos.db';

/** What lasts on a device from one run of the application to the next, besides its files. */
export interface Computer {
  line: Line;
  /** How far its clock is ahead of the true time. */
  clockOffsetMs: number;
  settings: Map<string, string>;
  /** The outlet that it belongs to. */
  readonly storeId: string;
  /** Whoever works at it just now. */
  person: Person;
  /** Records that somebody here gave up for what the server has. */
  readonly givenUp: Set<string>;
}

export const newComputer = (storeId: string, person: Person): Computer => ({
  line: 'fine',
  clockOffsetMs: 0,
  settings: new Map(),
  storeId,
  person,
  givenUp: new Set(),
});
