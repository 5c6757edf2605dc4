/*
 * Shows how many products the upload holds so far and offers ways to bring in more or edit those
 * present. Counts come from the wizard model, while the landing summary and the queueing flag come
 * from the workbench state. Rows whose photos can be processed bring up a button for that, and the
 * list of the photos bucket follows below.
 */
import { View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Card } from '@/components/kit';
import { canProcessPhotos } from '@/lib/intake/buckets';
import { countOf } from '@/lib/text/count';
import { useWorkbenchStyles, WorkbenchButton } from '../../kit';
import { useWorkbench, useWorkbenchState } from '../../workbench';
import { BucketRowList } from '../BucketRowList';
import { StagePage } from '../StagePage';
import type { IntakeWizardModel } from '../use-intake-wizard';

interface WizardAddStageProps {
  model: IntakeWizardModel;
  onAnotherSource: () => void;
  onOpenSheet: () => void;
  onEditRow: (rowId: string) => void;
}

export function WizardAddStage({ model, onAnotherSource, onOpenSheet, onEditRow }: WizardAddStageProps) {
  const styles = useWorkbenchStyles();
  const workbench = useWorkbench();
  const summary = useWorkbenchState((state) => state.landingSummary);
  const queueing = useWorkbenchState((state) => state.queueing);
  // Zero changes the sentence to an invitation and hides the table button, as there is nothing to
  // edit.
  const count = model.rows.length;
  // Serves just to show the button and its number: processPhotos is called without these rows. The
  // button is disabled while queueing is set.
  const photographed = model.rows.filter(canProcessPhotos);
  return (
    <StagePage title="Bring in products">
      <Card style={{ gap: 12 }}>
        <Text style={styles.body}>
          {count ? `${countOf(count, 'product')} in this upload so far.` : 'Nothing added yet — choose a source below.'}
        </Text>
        {summary ? <Text style={styles.muted}>{summary}</Text> : null}
        <View style={styles.wrap}>
          <WorkbenchButton variant="secondary" title="Add from another source" onPress={onAnotherSource} />
          {count ? <WorkbenchButton variant="outline" title="Edit all in the table" onPress={onOpenSheet} /> : null}
        </View>
      </Card>
      {photographed.length ? (
        <WorkbenchButton
          variant="outline"
          title={`Process photos of ${countOf(photographed.length, 'product')}`}
          disabled={queueing}
          onPress={() => void workbench.processPhotos()}
        />
      ) : null}
      <BucketRowList code="photos" review={model.review} onEditRow={onEditRow} onOpenBucketInSheet={onOpenSheet} />
    </StagePage>
  );
}
