import { useEffect, useRef, useState } from 'react';
import { ActivityIndicator, FlatList, Keyboard, StyleSheet, useWindowDimensions, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { AddCustomerModal } from '@/components/customers';
import { Button, EmptyState, KIT_RADIUS, Sheet, StatusBadge, TextField } from '@/components/kit';
import { isTight } from '@/components/kit/sheet-geometry';
import { Hint } from '@/components/kit/Words';
import { customerDueListScopeForMembership } from '@/lib/customers/owner-book';
import { customerBalancePillLabel } from '@/lib/receivables/customer-due';
import { useKeyboardCover } from '@/platform/screen/keyboard-cover';
import { bringsUpKeyboard } from '@/platform/screen/keyboard-on-screen';
import { type Customer, customerService, QUICK_SEARCH_LIMIT } from '@/services/customers';
import { useAuthStore } from '@/stores/auth-store';
import { localDataEvents } from '@/stores/local-data-events';
import { rowHighlight } from '@/theme/interaction';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';

const BALANCES_SETTLE_MS = 300;
const FULL_HEIGHT = 520;
const ROW_HEIGHT = 56;

interface CustomerQuickSelectProps {
  visible: boolean;
  onClose(): void;
  /** The list has led to a page, and is closed. */
  onLeave?(): void;
  onSelect(customer: Customer): void;
  storeId: string;
  currencyCode: string;
  currentCustomer?: { id: string } | null;
  /** Leaves the walk-in out. */
  excludeDefault?: boolean;
  title?: string;
  closeOnBrowserBack?: boolean;
}

export function CustomerQuickSelect(props: CustomerQuickSelectProps) {
  const { visible, onClose, title = 'Choose a customer', closeOnBrowserBack } = props;
  return (
    <Sheet visible={visible} onClose={onClose} title={title} closeOnBrowserBack={closeOnBrowserBack}>
      <Picker {...props} />
    </Sheet>
  );
}

/**
 * The customers that match, with balances that follow the ledger while the rows stay in their places. Somebody who was
 * just added elsewhere appears where nobody matched before.
 */
function useMatches(storeId: string, query: string) {
  const userId = useAuthStore((auth) => auth.user?.id);
  const { role } = usePermission(storeId);
  const [found, setFound] = useState<{ query: string; rows: Customer[]; hasFailed?: boolean } | null>(null);
  useEffect(() => {
    let isCurrent = true;
    customerService.quickSearch(storeId, query, customerDueListScopeForMembership(userId, role)).then(
      (rows) => isCurrent && setFound({ query, rows }),
      () => isCurrent && setFound({ query, rows: [], hasFailed: true }),
    );
    return () => {
      isCurrent = false;
    };
  }, [storeId, query, userId, role]);

  useEffect(() => {
    if (!found) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const redraw = async () => {
      const refreshed = async () => {
        const fresh = await customerService.getCustomerBalanceSnapshots(found.rows.map(({ id }) => id));
        return found.rows.map((row) => ({ ...row, ...fresh.find(({ id }) => id === row.id) }));
      };
      const rows =
        found.rows.length > 0
          ? await refreshed()
          : await customerService.quickSearch(storeId, found.query, customerDueListScopeForMembership(userId, role));
      setFound((shown) => (shown === found ? { ...found, rows } : shown));
    };
    const stop = localDataEvents.subscribe(({ tables }) => {
      if (!tables.includes('customers') && !tables.includes('credit_transactions')) return;
      clearTimeout(timer);
      timer = setTimeout(
        () => redraw().catch((error) => console.warn('[CustomerQuickSelect] Silent sync redraw failed', error)),
        BALANCES_SETTLE_MS,
      );
    });
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, [found, storeId, userId, role]);
  return found;
}

function Picker({
  storeId,
  currencyCode,
  currentCustomer,
  excludeDefault,
  onSelect,
  onClose,
  onLeave,
}: CustomerQuickSelectProps) {
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  const { height } = useWindowDimensions();
  const cover = useKeyboardCover();
  const hasLittleRoom = isTight(height, cover);
  const list = useRef<View>(null);
  const [text, setText] = useState('');
  const [isAdding, setIsAdding] = useState(false);
  const query = text.trim();
  const found = useMatches(storeId, query);
  const rows = found?.rows.filter((row) => !(excludeDefault && row.is_default)) ?? [];

  const pick = (customer: Customer) => {
    onSelect(customer);
    onClose();
  };
  const takeFirst = () => {
    const [first] = rows;
    if (!query || found?.query !== query || !first) return;
    // Beside a keyboard the list may have no room, and the sale would go to somebody whom the cashier never saw.
    list.current?.measureInWindow((_x, y, _width, listHeight) => {
      if (Math.min(y + listHeight, height - cover) - Math.max(y, 0) < ROW_HEIGHT) Keyboard.dismiss();
      else pick(first);
    });
  };
  const empty = found?.hasFailed
    ? { title: 'Customers could not be read', description: 'Close this list and open it again.' }
    : {
        title: query ? 'Nobody matches' : 'No customers yet',
        description: query && 'Try a part of the name, or the phone number.',
      };

  const add = <Button variant="outline" title="Add customer" onPress={() => setIsAdding(true)} />;

  return (
    <View style={[styles.picker, { height: hasLittleRoom ? FULL_HEIGHT : Math.min(FULL_HEIGHT, height * 0.8 - 96) }]}>
      <TextField
        autoFocus={!isMobile && !bringsUpKeyboard()}
        clearable
        accessibilityLabel="Search customers"
        placeholder="Name or phone"
        autoComplete="off"
        value={text}
        onChangeText={setText}
        blurOnSubmit={false}
        onSubmitEditing={takeFirst}
      />
      <View ref={list} style={styles.list}>
        <FlatList
          data={rows}
          keyboardShouldPersistTaps="handled"
          renderItem={({ item }) => (
            <CustomerRow
              customer={item}
              currencyCode={currencyCode}
              isCurrent={item.id === currentCustomer?.id}
              onPress={() => pick(item)}
            />
          )}
          ListFooterComponent={
            <>
              {found?.rows.length === QUICK_SEARCH_LIMIT ? (
                <Hint style={styles.more}>There may be more. Type more of the name or the phone number.</Hint>
              ) : null}
              {hasLittleRoom ? add : null}
            </>
          }
          ListEmptyComponent={
            !found ? (
              <ActivityIndicator color={colors.primary} />
            ) : hasLittleRoom ? (
              <Hint style={styles.more}>{empty.title}</Hint>
            ) : (
              <EmptyState icon="people-outline" {...empty} />
            )
          }
        />
      </View>
      {hasLittleRoom ? null : add}
      <AddCustomerModal
        visible={isAdding}
        storeId={storeId}
        searchedFor={query}
        onClose={() => setIsAdding(false)}
        onLeave={() => {
          onClose();
          onLeave?.();
        }}
        onSuccess={pick}
      />
    </View>
  );
}

function CustomerRow(props: { customer: Customer; currencyCode: string; isCurrent: boolean; onPress(): void }) {
  const { customer, currencyCode, isCurrent, onPress } = props;
  const colors = useThemeColor();
  const isInstitution = customer.party_type === 'institution';
  const name = isInstitution
    ? customer.institution_name || customer.name || 'Institution'
    : customer.name || 'Customer';
  const balance = customer.credit_balance_cents ?? 0;
  const tags = [
    isInstitution ? 'Institution' : customer.employer_institution_name,
    customer.is_default ? 'Default' : null,
    customer.department_name &&
      `${customer.institution_is_branch ? 'Branch' : 'Department'}: ${customer.department_name}`,
  ];
  return (
    <Pressable
      role="button"
      accessibilityState={{ selected: isCurrent }}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.row,
        (pressed || hovered) && rowHighlight(colors),
        isCurrent && { backgroundColor: colors.surfaceAccent },
      ]}
    >
      <Icon name={isInstitution ? 'business-outline' : 'person-outline'} size={22} color={colors.neutral} />
      <View style={styles.words}>
        <AppText weight="semiBold" numberOfLines={1} style={{ color: colors.neutralStrong }}>
          {name}
        </AppText>
        <View style={styles.details}>
          {!isInstitution && customer.phone ? <Hint>{customer.phone}</Hint> : null}
          {tags.map((tag) => (tag ? <StatusBadge key={tag} label={tag} /> : null))}
          {balance === 0 ? null : (
            <StatusBadge
              tone={balance > 0 ? 'warning' : 'success'}
              label={customerBalancePillLabel(balance, currencyCode)}
            />
          )}
        </View>
      </View>
      {isCurrent ? <Icon name="checkmark" size={22} color={colors.primary} /> : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  // With large text the head of the sheet leaves it less.
  picker: { gap: 12, flexShrink: 1 },
  list: { flex: 1 },
  more: { padding: 12, textAlign: 'center' },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: ROW_HEIGHT,
    padding: 8,
    borderRadius: KIT_RADIUS.control,
    outlineOffset: -3,
  },
  words: { flex: 1, gap: 2 },
  details: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, rowGap: 4 },
});
