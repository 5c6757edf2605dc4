/*
 * Sets a partner's price book card beside its coupons card. Only the book card is given the book
 * names and the callback for a changed partner.
 */
import { StyleSheet, View } from 'react-native';
import type { PartnerRecord } from '@/lib/customers/partners/record';
import type { BookNames } from '../texts';
import { CouponsSection } from './CouponsSection';
import { OutletBookSection } from './OutletBookSection';

interface BenefitsTabProps {
  partner: PartnerRecord;
  names: BookNames;
  onSaved(partner: PartnerRecord): void;
}

/** What a partner's members get at this outlet. */
export const BenefitsTab = (props: BenefitsTabProps) => (
  <View style={styles.columns}>
    <View style={styles.column}>
      <OutletBookSection {...props} />
    </View>
    <View style={styles.column}>
      <CouponsSection partner={props.partner} />
    </View>
  </View>
);

/**
 * Two columns of 320 with a gap of 16 need 656; in less width the second wraps below.
 */
const styles = StyleSheet.create({
  columns: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start', gap: 16 },
  column: { flexGrow: 1, flexBasis: 320 },
});
