import type { ReactNode } from 'react';
import { View } from 'react-native';
import { WorkPanes, workStyles } from '@/components/orders/WorkPanes';
import { ReportScreenLayout } from '@/components/report';
import { useMasterDetailSplit } from '@/components/split';

interface PrototypeLayoutProps {
  title: string;
  subtitle: string;
  /** Stand above the list. */
  controls?: ReactNode;
  list: ReactNode;
  /** On a narrow window it takes the list's place, until Back. */
  detail: ReactNode;
  onBack(): void;
  children?: ReactNode;
}

export function PrototypeLayout({ title, subtitle, controls, list, detail, onBack, children }: PrototypeLayoutProps) {
  const coversList = !useMasterDetailSplit() && Boolean(detail);
  return (
    <ReportScreenLayout title={title} subtitle={subtitle} scrollable={false} onBack={coversList ? onBack : undefined}>
      <View style={[workStyles.fill, workStyles.section]}>
        {coversList ? null : controls}
        <WorkPanes queue={coversList ? null : list} work={detail} />
      </View>
      {children}
    </ReportScreenLayout>
  );
}
