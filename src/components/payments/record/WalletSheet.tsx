import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { KIT_RADIUS, Sheet } from '@/components/kit';
import { requestSync } from '@/services/local-write';
import { DirectReceivePrompt, type DirectReceivePromptProps } from '../DirectReceivePrompt';
import { useOutletMoney } from '../use-outlet-money';
import { useRunningVisitId } from '../use-running-visit';

export const MOMO_PAID_TEXT = 'MoMo paid — held in escrow';

/** Mobile money is booked by the server once the wallet has paid, and reaches this till by sync. */
export function WalletSheet({ onPaid, ...prompt }: Omit<DirectReceivePromptProps, 'storeId' | 'visitId'>) {
  const { storeId, currencyCode, money } = useOutletMoney();
  const visitId = useRunningVisitId(prompt.customerId ?? null);
  const [isUnderWay, setIsUnderWay] = useState(false);
  return (
    // A prompt under way has its own way out, which takes the charge back first.
    <Sheet visible title={`MoMo · ${money(prompt.amountCents)}`} onClose={() => isUnderWay || prompt.onCancel()}>
      <View style={styles.room}>
        <DirectReceivePrompt
          {...prompt}
          compact
          storeId={storeId}
          visitId={visitId}
          currency={currencyCode}
          onStageChange={(stage) => setIsUnderWay(stage !== 'form')}
          onPaid={(paid) => {
            requestSync();
            onPaid(paid);
          }}
        />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  room: {
    height: 500,
    flexShrink: 1,
    marginHorizontal: -12,
    marginBottom: -12,
    borderRadius: KIT_RADIUS.card,
    overflow: 'hidden',
  },
});
