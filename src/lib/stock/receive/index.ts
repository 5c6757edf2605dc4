export * from './delivery-entry';
export * from './goods-received-note';
export * from './lines';
export * from './receipt';
