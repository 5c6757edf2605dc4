/** The router needs the application around it: a component that is tested by itself stands on no route. */
export const useSegments = (): string[] => [];
export const useLocalSearchParams = (): Record<string, string> => ({});
export const useNavigationContainerRef = () => ({ getRootState: () => undefined });
