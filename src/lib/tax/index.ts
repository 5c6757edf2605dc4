export * from './components';
export * from './outlet-country';
export * from './store-config';
