/** A device has no addresses. */
export const askedAddress = (): string => '';
export const noteAddressStands = (): void => {};
