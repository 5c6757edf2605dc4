export * from './base';
export * from './entry';
export * from './packaging';
export * from './sellable-units';
