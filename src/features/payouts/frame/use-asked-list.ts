import { router, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';

/** The list that shows: the one its address asks for, until the person chooses another. */
export function useAskedList<List extends string>(parameter: string, listOf: (asked: string | undefined) => List) {
  const asked = useLocalSearchParams<Record<string, string>>()[parameter];
  const [chosen, setChosen] = useState<List | null>(null);
  const choose = (list: List) => {
    setChosen(list);
    // So that the same address leads to its own list once more.
    router.setParams({ [parameter]: undefined });
  };
  return [asked === undefined && chosen !== null ? chosen : listOf(asked), choose] as const;
}
