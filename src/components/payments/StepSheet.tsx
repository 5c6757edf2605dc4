import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Banner, Button, Sheet } from '@/components/kit';
import type { ButtonProps } from '@/components/kit/Button';
import { askToDrop } from '@/components/navigation/use-leave-question';

interface StepSheetProps {
  title: string;
  /** The one thing to do. */
  action?: Pick<ButtonProps, 'title' | 'onPress' | 'disabled' | 'variant' | 'loading'>;
  backTitle?: string;
  /** While it is busy nobody can leave it. */
  isBusy?: boolean;
  error?: string | null;
  /** What would be lost, as a sentence: it is asked for before a tap beside the sheet, or Back, closes it. */
  holds?: string | false;
  onBack(): void;
  children: ReactNode;
}

/** One step of taking or following money: what went wrong, and the way on, never scroll out of sight. */
export function StepSheet(props: StepSheetProps) {
  const { title, action, backTitle = 'Back', isBusy, error, holds, onBack, children } = props;
  const dismiss = async () => {
    if (!isBusy && (!holds || (await askToDrop(holds)))) onBack();
  };
  const footer = (
    <View style={styles.footer}>
      {error ? <Banner tone="danger">{error}</Banner> : null}
      <View style={styles.actions}>
        <Button
          variant="secondary"
          title={backTitle}
          disabled={isBusy}
          onPress={onBack}
          style={!action && styles.main}
        />
        {action ? <Button loading={isBusy} {...action} style={styles.main} /> : null}
      </View>
    </View>
  );
  return (
    <Sheet visible scroll title={title} footer={footer} onClose={dismiss}>
      <View style={styles.body}>{children}</View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  body: { gap: 12 },
  footer: { gap: 12, paddingTop: 16 },
  actions: { flexDirection: 'row', gap: 12 },
  main: { flex: 1 },
});
