export * from './balances';
export * from './documents';
export * from './labels';
export * from './lines';
export * from './opening';
export * from './places';
export * from './snapshot';
export * from './units';
