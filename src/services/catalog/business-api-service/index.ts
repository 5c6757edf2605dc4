export * from './catalog-detail';
