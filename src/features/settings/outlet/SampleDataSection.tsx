import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { Banner, Sheet, TextField } from '@/components/kit';
import { LinkItem, LinkSection } from '@/components/kit/Links';
import { SheetActions } from '@/components/kit/SheetActions';
import { Hint, Label } from '@/components/kit/Words';
import { showSuccessToast } from '@/components/overlays/toast';
import { messageOr } from '@/lib/values/error-message';
import { demoDataService } from '@/services/device/sample-data';

const TITLE = 'Clear Sample Data';
const FIRST_WORDS = ['GREEN', 'QUICK', 'FRESH', 'SWEET', 'BRIGHT'];
const SECOND_WORDS = ['MANGO', 'RIVER', 'MARKET', 'BASKET', 'COCOA'];

const drawWords = () =>
  [FIRST_WORDS, SECOND_WORDS].map((words) => words[Math.floor(Math.random() * words.length)]).join(' ');

export function SampleDataSection({ storeId }: { storeId: string }) {
  const mayClear = usePermission().can('products', 'delete');
  const [isAsking, setIsAsking] = useState(false);
  const offer = useLocalData(mayClear ? `samples:${storeId}` : null, ['store_settings', 'products'], () =>
    demoDataService.shouldShowClearDemoButton(storeId),
  );
  if (!offer.data && !isAsking) return null;
  return (
    <LinkSection title="Sample data">
      <LinkItem
        icon="trash-outline"
        title={TITLE}
        subtitle="Remove what this outlet was given to try the till with"
        destructive
        onPress={() => setIsAsking(true)}
      />
      {isAsking ? <ClearSheet storeId={storeId} onClose={() => setIsAsking(false)} /> : null}
    </LinkSection>
  );
}

function ClearSheet({ storeId, onClose }: { storeId: string; onClose(): void }) {
  const [words] = useState(drawWords);
  const [typed, setTyped] = useState('');
  const [isClearing, setIsClearing] = useState(false);
  const [error, setError] = useState('');
  const clear = () => {
    setIsClearing(true);
    demoDataService.clearDemoData(storeId).then(
      () => {
        onClose();
        showSuccessToast('Sample data cleared');
      },
      (failure) => {
        setError(messageOr(failure, 'Could not clear the sample data.'));
        setIsClearing(false);
      },
    );
  };
  const footer = (
    <SheetActions
      title="Clear Data"
      variant="danger"
      disabled={typed.trim().toUpperCase() !== words}
      loading={isClearing}
      onPress={clear}
      onCancel={onClose}
    />
  );
  return (
    <Sheet visible scroll title={TITLE} onClose={() => isClearing || onClose()} footer={footer}>
      <View style={styles.body}>
        <Hint>
          This will permanently remove all demo products, categories, and the sample customer created during onboarding.
          Sales of nothing but demo products go with them. A product that you renamed is yours, and stays.
        </Hint>
        <Banner tone="warning">
          A real "Walk-in Customer" will be created for cash transactions. This action cannot be undone.
        </Banner>
        <Hint>Type the words below to confirm:</Hint>
        <Label variant="lg" weight="bold">
          {words}
        </Label>
        <TextField
          accessibilityLabel={`Type ${words}`}
          placeholder="Type the words here"
          autoCapitalize="characters"
          autoCorrect={false}
          value={typed}
          onChangeText={setTyped}
          error={error || undefined}
        />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ body: { gap: 12 } });
