const twoDigits = (value: number) => String(value).padStart(2, '0');

/** "14:05" on this device's clock. */
export const clockTime = (at: Date): string => `${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}`;
