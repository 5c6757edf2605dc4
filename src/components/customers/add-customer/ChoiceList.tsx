import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { useServerData } from '@/components/data';
import { Banner, Button, KIT_RADIUS } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { formatAssignedDates } from '@/lib/customers/departments';
import { fetchDepartments, fetchInstitutions } from '@/services/customers/institutions';
import type { SalesRep } from '@/services/session/staff/sales-reps';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { NO_OWNER_LABEL } from '../PickerField';
import type { Draft } from './draft';

export type Picker = 'institution' | 'dept' | 'rep';

interface Choice {
  id: string;
  name: string;
  detail?: string | null;
  change: Partial<Draft>;
}

interface ChoiceListProps {
  picker: Picker;
  storeId: string;
  draft: Draft;
  salesReps: readonly SalesRep[];
  onChoose(change: Partial<Draft>): void;
}

async function readChoices({ picker, storeId, draft }: ChoiceListProps): Promise<Choice[]> {
  if (picker === 'dept') {
    const departments = await fetchDepartments(draft.institution?.id ?? '');
    return departments.map((department) => ({
      ...department,
      detail: formatAssignedDates(department.assigned_dates),
      change: { department },
    }));
  }
  return (await fetchInstitutions(storeId)).map((institution) => ({
    ...institution,
    change: institution.id === draft.institution?.id ? {} : { institution, department: null, formError: null },
  }));
}

/** Stands in the form's place while something is chosen. */
export function ChoiceList(props: ChoiceListProps) {
  const { picker, draft, salesReps, onChoose } = props;
  const colors = useThemeColor();
  const asked = useServerData(picker === 'rep' ? null : picker, () => readChoices(props));
  const listed: Choice[] | undefined =
    picker === 'rep'
      ? salesReps.map((rep) => ({ id: rep.userId, name: rep.displayName, change: { salesRep: rep } }))
      : asked.data;
  const { chosenId = '', ...none } = {
    institution: { chosenId: draft.institution?.id, name: 'None', change: { institution: null, department: null } },
    dept: { chosenId: draft.department?.id, name: 'None', change: { department: null } },
    rep: { chosenId: draft.salesRep?.userId, name: NO_OWNER_LABEL, change: { salesRep: null } },
  }[picker];
  const isRequired = picker === 'institution' && draft.partyType === 'institution';
  const choices: Choice[] = [...(isRequired ? [] : [{ id: '', ...none }]), ...(listed ?? [])];

  return (
    <View style={styles.list}>
      {choices.map(({ id, name, detail, change }) => (
        <PickRow key={id} name={name} detail={detail} isChosen={id === chosenId} onPress={() => onChoose(change)} />
      ))}
      {listed?.length === 0 ? <Banner>This outlet has none to choose from.</Banner> : null}
      {listed ? null : asked.status === 'loading' ? (
        <ActivityIndicator accessibilityLabel="Loading" color={colors.primary} />
      ) : (
        <>
          <Banner tone="warning">This list could not be loaded. It needs the internet.</Banner>
          <Button variant="outline" title="Try again" onPress={asked.retry} />
        </>
      )}
    </View>
  );
}

export function PickRow({
  name,
  detail,
  isChosen,
  onPress,
}: {
  name: string;
  detail?: string | null;
  isChosen?: boolean;
  onPress(): void;
}) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityState={{ selected: isChosen }}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.row,
        { borderColor: colors.surfaceBorder },
        (pressed || hovered) && rowHighlight(colors),
      ]}
    >
      <View style={styles.texts}>
        <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
          {name}
        </AppText>
        {detail ? <Hint>{detail}</Hint> : null}
      </View>
      <Icon
        name={isChosen ? 'checkmark' : 'chevron-forward'}
        size={18}
        color={isChosen ? colors.primary : colors.neutral}
      />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  list: { gap: 8 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 12,
    paddingVertical: 6,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  texts: { flex: 1 },
});
