// A stranger becomes an owner: the account, the outlet, and its first data on this device.

export * from './account';
export * from './demo';
export * from './first-download';
export * from './new-store';
export * from './owner-passcode';
