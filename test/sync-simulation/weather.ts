/*
 * Decides the fate of a single request from the weather and the caller's seeded random numbers:
 * how long it takes, and whether it is lost or comes back with a fault.
 */
import type { Passage } from './network';
import type { Random } from './random';

export type Weather = 'fine' | 'rough' | 'no-internet' | 'no-network';

/** What becomes of a request in this weather. */
export function planPassage(weather: Weather, random: Random): Passage {
  if (weather === 'no-internet' || weather === 'no-network') return { delayMs: 10, isLost: true };
  if (weather === 'fine') return { delayMs: random.between(10, 200) };
  // One request in ten takes 10 to 70 seconds. Six in ten pass unharmed; for the others the
  // weights add up to 12, so 4 of 12 lose the answer.
  const delayMs = random.chance(0.1) ? random.between(10_000, 70_000) : random.between(50, 3000);
  if (random.chance(0.6)) return { delayMs };
  const fault = random.weighted({
    lost: 3,
    'no-answer': 1,
    'answer-lost': 4,
    status: 2,
    'rate-limited': 1,
    'not-json': 1,
  });
  switch (fault) {
    case 'lost':
      return { delayMs, isLost: true };
    case 'status':
      return { delayMs, fault: { kind: fault, status: random.pick([500, 502, 503]) } };
    case 'rate-limited':
      return { delayMs, fault: { kind: fault, waitSeconds: random.between(1, 60) } };
    default:
      return { delayMs, fault: { kind: fault } };
  }
}
