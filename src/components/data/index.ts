export { useIsInFront } from './in-front';
export { Loaded } from './Loaded';
export { useLocalData } from './use-local-data';
export { type ServerData, useServerData } from './use-server-data';
