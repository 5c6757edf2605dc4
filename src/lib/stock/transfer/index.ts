export * from './lines';
export * from './transfer-note';
