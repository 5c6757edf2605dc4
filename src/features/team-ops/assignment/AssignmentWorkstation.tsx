/*
 * Lays out the moving of customers as three tabs: the move itself, the open covers and the
 * ownership history. One useAssignment call holds the picks and the choices, and the list and the
 * settings both work on that object, so what is ticked in one counts in the other. A wide window
 * shows the two side by side. A narrow one goes by the step state, from the list to the settings
 * and back.
 */
import { useDeferredValue, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '@/components/kit';
import { PageWithin } from '@/components/navigation/PageWithin';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { TeamOpsScreenLayout, TeamOpsTabs } from '@/components/team-ops';
import type { AssignmentMode, AssignmentSource, AssignmentView } from '@/lib/rep-books/assignment';
import { KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import { useMinWidth } from '@/theme/responsive';
import { CustomerChecklist } from './CustomerChecklist';
import { OpenCovers, OwnershipHistory } from './lists';
import { SourcePicker } from './pickers';
import { TransferSettings } from './TransferSettings';
import { ASSIGNMENT_TITLE, assignmentContinueLabel } from './texts';
import { type Assignment, useAssignment } from './use-assignment';

interface AssignmentWorkstationProps {
  storeId: string;
  /**
   * Seeds the tab on mount only; a later change of this prop doesn't switch an open workstation.
   */
  initialView: AssignmentView;
  initialMode: AssignmentMode;
  initialCustomerId?: string;
}

/** Customers change hands here, for a while or for good. A phone shows whom first, and how on the next page. */
export function AssignmentWorkstation(props: AssignmentWorkstationProps) {
  const { storeId, initialView, initialMode, initialCustomerId } = props;
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  const goBack = useSafeBackHandler();
  const assignment = useAssignment({ storeId, mode: initialMode, customerId: initialCustomerId });
  const [view, setView] = useState(initialView);
  // A look at somebody's past leaves alone who was picked to move.
  const [past, setPast] = useState<AssignmentSource>({ kind: 'all' });
  // Kept here and not in Transfer, because the back button, the search and the tabs depend on it
  // too, and Transfer unmounts when another tab is opened.
  const [step, setStep] = useState<'list' | 'settings'>('list');
  const [query, setQuery] = useState('');
  // A window widened during the settings step makes this false, and the tabs and the search come
  // back. The step itself stays 'settings', so narrowing the window again returns to that page.
  const isOnSettings = view === 'transfer' && step === 'settings' && !isWide;
  // Undefined off the settings page, so the header's back falls through to goBack. On that page,
  // back only changes the step and leaves the picks alone.
  const closeSettings = isOnSettings ? () => setStep('list') : undefined;
  return (
    <PageWithin onClose={closeSettings}>
      <TeamOpsScreenLayout
        title={ASSIGNMENT_TITLE}
        onBack={closeSettings ?? goBack}
        searchQuery={query}
        onSearchChange={view === 'transfer' && !isOnSettings ? setQuery : undefined}
        searchPlaceholder="Search name, area or rep"
        headerExtension={
          isOnSettings ? null : (
            <TeamOpsTabs<AssignmentView>
              label="Assignment"
              value={view}
              options={[
                { key: 'transfer', label: 'Move' },
                { key: 'covers', label: 'Covers', count: assignment.desk.coverCount },
                { key: 'history', label: 'History' },
              ]}
              onChange={setView}
            />
          )
        }
        scrollable={false}
      >
        {view === 'covers' ? <OpenCovers storeId={storeId} /> : null}
        {view === 'history' ? (
          <View style={styles.list}>
            <SourcePicker desk={assignment.desk} source={past} takeFrom={setPast} />
            <OwnershipHistory storeId={storeId} source={past} />
          </View>
        ) : null}
        {view === 'transfer' ? (
          <Transfer assignment={assignment} query={query} isWide={isWide} step={step} setStep={setStep} />
        ) : null}
      </TeamOpsScreenLayout>
    </PageWithin>
  );
}

interface TransferProps {
  assignment: Assignment;
  query: string;
  isWide: boolean;
  step: 'list' | 'settings';
  setStep(step: 'list' | 'settings'): void;
}

function Transfer({ assignment, query, isWide, step, setStep }: TransferProps) {
  // The field follows the keys at once, while the checklist may filter by the older text for a
  // moment, so a long list doesn't hold up typing.
  const wanted = useDeferredValue(query);
  const settings = <TransferSettings assignment={assignment} onDone={() => setStep('list')} />;
  if (!isWide && step === 'settings') return settings;
  // Counts the picks that a search hides as well: with 3 picked and none of them in view, the
  // button can still be pressed.
  const count = assignment.selection.length;
  const list = (
    <View style={styles.list}>
      <SourcePicker {...assignment} />
      <CustomerChecklist assignment={assignment} query={wanted} />
      {isWide ? null : (
        <Button
          fullWidth
          size="lg"
          title={assignmentContinueLabel(count)}
          disabled={count === 0}
          onPress={() => setStep('settings')}
        />
      )}
    </View>
  );
  if (!isWide) return list;
  return (
    <View style={styles.split}>
      {list}
      <View style={styles.settings}>{settings}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  split: { flex: 1, flexDirection: 'row', gap: 16 },
  list: { flex: 1, minWidth: 0, gap: 12, paddingBottom: 12 },
  settings: { flex: 1, minWidth: 0, maxWidth: 520 },
});
