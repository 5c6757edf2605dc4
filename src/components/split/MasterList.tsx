import { FlatList, type FlatListProps } from 'react-native';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';

/** The list of a `MasterDetailShell`. Whether its rows or the whole card end above the tab bar is known only inside. */
export function MasterList<Row>(list: FlatListProps<Row>) {
  const paddingBottom = useTabBarSafePadding(16);
  return <FlatList keyboardShouldPersistTaps="handled" {...list} contentContainerStyle={{ paddingBottom }} />;
}
