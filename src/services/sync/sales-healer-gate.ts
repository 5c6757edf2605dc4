/** What the last schema handshake said of how the outlet's sales reach this device. A restart begins anew. */

let salesNativeOplog = false;
let commerceSalesPhase: string | null = null;

export function setSalesNativeOplogCapability(value: unknown): void {
  salesNativeOplog = Boolean(value);
}

export function isSalesNativeOplogCapable(): boolean {
  return salesNativeOplog;
}

export function setCommerceSalesAggregatePhase(phase: string | null | undefined): void {
  commerceSalesPhase = phase?.trim().toLowerCase() || null;
}

export function getCommerceSalesAggregatePhase(): string | null {
  return commerceSalesPhase;
}

/** While the change feed carries no sales of its own, the device works them out from the till's records. */
export function shouldRunSalesHealersFromFlags(flags: {
  salesNativeOplog?: boolean | null;
  commercePhase?: string | null;
}): boolean {
  return flags.salesNativeOplog !== true;
}

export function shouldRunSalesHealers(): boolean {
  return shouldRunSalesHealersFromFlags({ salesNativeOplog, commercePhase: commerceSalesPhase });
}

/** A till record without its sale gets one, whatever the feed carries. */
export function shouldMaterializeMissingSales(): boolean {
  return true;
}
