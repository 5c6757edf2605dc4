export * from './asset';
export * from './changes';
