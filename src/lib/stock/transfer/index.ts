export * from './lines';
export * from './to-outlet';
export * from './transfer-note';
