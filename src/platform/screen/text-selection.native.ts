/** A drag never selects text on a device. */
export function allowTextSelection(_allowed: boolean): void {}
