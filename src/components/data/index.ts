export { useIsInFront } from './in-front';
export { Loaded } from './Loaded';
export { type LocalData, useLocalData } from './use-local-data';
export { type ServerData, useServerData } from './use-server-data';
