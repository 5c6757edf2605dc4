/*
 * Gives the order prototypes a common frame: a title bar, optional controls, and a list beside its
 * detail. The caller owns the selection and passes the detail ready-made.
 */
import type { ReactNode } from 'react';
import { View } from 'react-native';
import { workStyles } from '@/components/orders/WorkPage';
import { ReportScreenLayout } from '@/components/report';
import { MasterDetailShell, PATTERN_B } from '@/components/split';

interface PrototypeLayoutProps {
  title: string;
  subtitle: string;
  /** Stand above the list. */
  controls?: ReactNode;
  list: ReactNode;
  /**
   * Whether this is truthy is all that tells the shell something is selected, so pass nothing when
   * no row is open.
   */
  detail: ReactNode;
  /**
   * Called when the shell's detail page closes; the caller should clear its selection here.
   */
  onBack(): void;
  children?: ReactNode;
}

export function PrototypeLayout({ title, subtitle, controls, list, detail, onBack, children }: PrototypeLayoutProps) {
  return (
    <ReportScreenLayout title={title} subtitle={subtitle} scrollable={false}>
      <View style={[workStyles.fill, workStyles.section]}>
        {controls}
        <MasterDetailShell
          {...PATTERN_B}
          framed
          collapseWhenEmpty
          master={list}
          hasSelection={Boolean(detail)}
          detail={detail}
          page={{ title: 'Order', onClose: onBack }}
        />
      </View>
      {children}
    </ReportScreenLayout>
  );
}
