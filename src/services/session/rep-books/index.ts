export * from './assignment';
export * from './manager-book';
