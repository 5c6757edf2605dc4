export * from './credentials';
export * from './documents';
export * from './local-events';
export * from './outlet';
