/*
 * Draws one institution as a row with buttons to select, manage and delete it. It keeps no state:
 * the parent says whether the institution is open, selected or pending, and each press goes back
 * through a callback. While it is pending the row can't be pressed and the buttons are left out.
 */
import { StyleSheet, View } from 'react-native';
import { CrmQueueRow } from '@/components/crm';
import { IconButton } from '@/components/kit/IconButton';
import { getDepartmentLabel } from '@/lib/customers/departments';
import type { BuyerInstitution } from '@/services/customers/institution-desk';
import { useThemeColor } from '@/theme/theme-store';

interface InstitutionItemProps {
  item: BuyerInstitution;
  /** Its workspace stands beside the list. */
  isOpen: boolean;
  /** The server hasn't made it yet. */
  isPending: boolean;
  isSelected: boolean;
  /**
   * Called by the row and by the settings button alike.
   */
  onPress(): void;
  onSelect(): void;
  onDelete(): void;
}

export function InstitutionItem({ item, isOpen, isPending, isSelected, ...actions }: InstitutionItemProps) {
  const { name, slug, role, status } = item;
  const colors = useThemeColor();
  // An open row and a selected one share the same highlight; the check icon is what shows that a
  // row is selected.
  const isMarked = isOpen || isSelected;
  const hasBranches = getDepartmentLabel(item) === 'Branch';
  return (
    <View style={styles.item}>
      <View style={styles.row}>
        <CrmQueueRow
          title={name}
          subtitle={[`@${slug}`, role, hasBranches && 'Branch Label'].filter(Boolean).join(' · ')}
          avatarSeed={item.id}
          selected={isMarked}
          statusLabel={status === 'active' ? 'Active' : status}
          statusTone={status === 'active' ? 'neutral' : 'warning'}
          stacked
          showChevron
          onPress={isPending ? undefined : actions.onPress}
        />
      </View>
      {isPending ? null : (
        <View style={[styles.controls, isMarked && { backgroundColor: colors.primarySoft }]}>
          <IconButton
            icon={isSelected ? 'checkmark-circle' : 'ellipse-outline'}
            label={isSelected ? `Selected ${name}` : `Select ${name}`}
            tone={isSelected ? 'success' : undefined}
            onPress={actions.onSelect}
          />
          <IconButton icon="settings-outline" label={`Manage ${name}`} onPress={actions.onPress} />
          <IconButton icon="trash-outline" label={`Delete ${name}`} tone="danger" onPress={actions.onDelete} />
        </View>
      )}
    </View>
  );
}

/**
 * While both fit on one line, spare width is shared 1000 to 1, so nearly all of it goes to the
 * row. Once the controls wrap onto their own line, their flexGrow of 1 stretches them across it,
 * and flex-end keeps the buttons on the right.
 */
const styles = StyleSheet.create({
  // On a phone the controls stand under the names, which would be cut beside them.
  item: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center' },
  row: { flexGrow: 1000, flexShrink: 1, flexBasis: 260, minWidth: 0 },
  controls: {
    flexDirection: 'row',
    alignSelf: 'stretch',
    alignItems: 'center',
    justifyContent: 'flex-end',
    flexGrow: 1,
    paddingRight: 8,
  },
});
