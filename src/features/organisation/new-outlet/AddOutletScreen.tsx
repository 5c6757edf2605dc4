/*
 * Walks somebody through four steps that describe a new outlet and then creates it with a single
 * call. The screen first gathers what the steps need to know about the organisation; the wizard
 * mounts after that and holds everything typed. Each step is checked before the next one opens,
 * and the review step creates instead of moving on. Success is recorded in state first, which
 * lifts the question about leaving, and an effect then does the navigating.
 */
import { useRouter } from 'expo-router';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Subject } from '@/components/base/use-meant-press';
import { Loaded, useServerData } from '@/components/data';
import { useIsInFront } from '@/components/data/in-front';
import { Button, FormScreenLayout } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useLeaveQuestion } from '@/components/navigation/use-leave-question';
import { useMerchantShellOptional } from '@/components/organisation/shell/context';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import type { PhoneValue } from '@/lib/countries/phone';
import { newId } from '@/lib/ids';
import {
  copiedOutletId,
  emptyNewOutlet,
  NEW_OUTLET_STEPS,
  type NewOutlet,
  newOutletFault,
  outletNameFault,
  REVIEW_STEP,
} from '@/lib/organisation/new-outlet';
import { isSame } from '@/lib/values/changes';
import { afterModalHistory } from '@/platform/screen/modal-dismiss';
import { listMerchantWarehouses } from '@/services/catalog/business-api-service';
import {
  addOutlet,
  defaultsOf,
  loadCopySources,
  loadOutletDefaults,
  outletCreateFailureMessage,
} from '@/services/session/added-outlet';
import { listCountries } from '@/services/settings/countries';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { ProductsStep, ReviewStep, ShopStep, type Surroundings, WarehousesStep } from './steps';

const OUTLETS_PAGE = '/merchant/merchant-hub/outlets';
/**
 * In the order of the steps. The first place is null because the shop step also takes the name
 * error and is rendered by itself below.
 */
const STEP_VIEWS = [null, ProductsStep, WarehousesStep, ReviewStep] as const;

/**
 * Gathers the surroundings so that no failed request stops the wizard: each one has a replacement
 * value. The three lists are read together, and the sibling comes after them because it may depend
 * on the first source.
 */
async function readSurroundings(merchantId: string | null): Promise<Surroundings> {
  // Takes the replacement and a word for the log, and returns a catch handler. The comma in <T,>
  // is needed in a TSX file, where <T> alone would be read as an element.
  const orElse =
    <T,>(instead: T, what: string) =>
    (error: unknown): T => {
      console.warn(`[AddOutlet] load ${what} failed`, error);
      return instead;
    };
  const { selectedStore } = useAuthStore.getState();
  // Null warehouses mean that the reading failed, an empty list that there are none or no merchant
  // is known. The difference survives below, where the optional chain turns null into undefined
  // and leaves an empty list empty.
  const [sources, warehouses, countries] = await Promise.all([
    loadCopySources(merchantId).catch(orElse([], 'sources')),
    merchantId ? listMerchantWarehouses(merchantId).catch(orElse(null, 'warehouses')) : [],
    listCountries().catch(orElse([], 'countries')),
  ]);
  // The selected store counts only if it belongs to this merchant. With no merchant id there is
  // nothing to compare, and any selected store will do.
  const isOpenHere = selectedStore && (!merchantId || selectedStore.merchant_id === merchantId);
  const first = sources[0];
  // The sibling is the selected store, or else the defaults of the first source, or else an empty
  // object. If those defaults can't be read, the id of that source alone remains.
  const sibling = isOpenHere
    ? selectedStore
    : first
      ? await loadOutletDefaults(first.id).catch(orElse({ id: first.id }, 'defaults'))
      : {};
  return { sources, warehouses: warehouses?.filter(({ is_active }) => is_active), countries, sibling };
}

/** One more outlet for the organisation, in four steps and one call. */
export function AddOutletScreen() {
  const onBack = useSafeBackHandler(OUTLETS_PAGE);
  const { merchantId, loading } = useActiveMerchantId();
  // The key stays null until the merchant id is settled, so nothing is filed under a merchant that
  // isn't known yet.
  const read = useServerData(loading ? null : `add-outlet:${merchantId}`, () => readSurroundings(merchantId));
  const title = 'Add outlet';
  // The wizard must not mount without data, because it fixes its blank outlet from the
  // surroundings on its first render and doesn't work it out again.
  if (!read.data) {
    return (
      <FormScreenLayout title={title} onBack={onBack}>
        <Loaded from={read} what="your outlets">
          {() => null}
        </Loaded>
      </FormScreenLayout>
    );
  }
  return <Wizard title={title} merchantId={merchantId} surroundings={read.data} onLeave={onBack} />;
}

interface WizardProps {
  title: string;
  merchantId: string | null;
  surroundings: Surroundings;
  onLeave: () => void;
}

function Wizard({ title, merchantId, surroundings, onLeave }: WizardProps) {
  const router = useRouter();
  const shell = useMerchantShellOptional();
  // The name "only" holds true when others is empty, which is why others[0] is asked about before
  // it is used.
  const [only, ...others] = surroundings.sources;
  const homeCode = surroundings.sibling.country_code || 'GH';
  // The untouched starting form, kept in state so that it stays the same through all renders.
  // Comparing with it tells whether anything has been typed.
  const [blank] = useState(() => emptyNewOutlet(homeCode));
  const [typed, setOutlet] = useState(blank);
  // A shop at home may have a phone from where no outlet can be.
  const countryOf = ({ countryCode }: PhoneValue) =>
    surroundings.countries.some(({ code }) => code === countryCode) ? countryCode : homeCode;
  // Say home is GH and the list holds GH and NG. A GB phone then gives GH, as GB isn't on the
  // list, while an NG phone gives NG and makes the outlet one abroad.
  const countryCode = countryOf(typed.phone);
  // Abroad its prices are taken over only by somebody who says so.
  const isAbroad = countryCode !== homeCode;
  // What is checked, shown and sent is this value; typed holds just what the person entered. One
  // source at home is filled in as the source, but two sources or a country abroad leave it null
  // until somebody picks. Since typed stays untouched by this, the filled-in source doesn't count
  // as an unsaved change.
  const outlet: NewOutlet = {
    ...typed,
    sourceId: typed.sourceId ?? (isAbroad || others[0] ? null : (only?.id ?? null)),
  };
  const [made, setMade] = useState<Awaited<ReturnType<typeof addOutlet>> | null>(null);
  const [step, setStep] = useState(0);
  const [nameError, setNameError] = useState<string | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  // One outlet comes of this wizard, however often the server has to be asked.
  const [attemptKey] = useState(newId);
  // A ref, because the navigation runs later and needs the state of that moment, not of the render
  // that scheduled it. The cleanup also covers the unmounted wizard.
  const isHere = useRef(true);
  const isInFront = useIsInFront();
  useEffect(() => {
    isHere.current = isInFront;
    return () => {
      isHere.current = false;
    };
  }, [isInFront]);

  // Asked while something differs from the blank form and no outlet has been made. Setting made
  // turns it off, and the navigation waits for that.
  useLeaveQuestion({ isAsked: !made && !isSame(typed, blank), message: 'This outlet isn’t created yet.' });
  const goOn = useEffectEvent(({ id, hasChannel }: NonNullable<typeof made>) => {
    // Whoever does something else meanwhile stays there.
    if (!isHere.current) return;
    // The outlets page takes the place of the wizard before the category page is pushed on top.
    // Going back from there leads to the outlets and not into a finished form. Without an id there
    // is no outlet to choose a category for, so the plain page is enough.
    router.replace(id ? { pathname: OUTLETS_PAGE, params: { createdStoreId: id } } : OUTLETS_PAGE);
    if (id && !hasChannel) router.push({ pathname: '/(auth)/store-category', params: { from: 'hub', storeId: id } });
  });
  // Not before the question is gone, which holds an entry of the browser's history.
  useEffect(() => {
    if (made) afterModalHistory(() => goOn(made));
  }, [made]);

  // Merges a part into the typed outlet. A phone that moves the outlet to another country also
  // clears the open market, and that null is spread last so that it wins over the part. A new
  // number within the same country keeps the market.
  const change = (part: Partial<NewOutlet>) => {
    const isElsewhere = part.phone && countryOf(part.phone) !== countryCode;
    setOutlet((present) => ({ ...present, ...part, ...(isElsewhere && { openMarketId: null }) }));
    if (part.name !== undefined) setNameError(null);
  };
  // Tells whether a step may be left and shows the reason if not. A bad name appears at its field
  // and holds back the toast, so one press brings up one complaint.
  const isDone = (asked: number): boolean => {
    const badName = asked === 0 ? outletNameFault(outlet) : null;
    if (asked === 0) setNameError(badName);
    const fault = badName ? null : newOutletFault(asked, outlet);
    if (fault) showErrorToast(fault);
    return !badName && !fault;
  };

  // The first step is checked once more, and a fault there leads back to it, where the message can
  // be seen. After a failed call the form stays as it was, and another press sends the same
  // attemptKey again.
  const create = async () => {
    if (!isDone(0)) return setStep(0);
    setIsBusy(true);
    try {
      const { sources, sibling } = surroundings;
      const added = await addOutlet(outlet, { merchantId, sources, sibling, attemptKey });
      void shell?.refreshChromeHints();
      showSuccessToast(added.id ? `"${outlet.name.trim()}" is ready` : 'Outlet created');
      // This sets off the navigation through the effect above. It is not reached when addOutlet
      // throws.
      setMade(added);
    } catch (error) {
      showErrorToast(outletCreateFailureMessage(error));
    } finally {
      setIsBusy(false);
    }
  };
  const next = () => {
    if (step === REVIEW_STEP) void create();
    else if (isDone(step)) setStep(step + 1);
  };

  const copiedId = copiedOutletId(outlet);
  // The review is the first step to show these defaults, so nothing is read for them before it.
  // The key follows the copied outlet, or the phone's country when none is copied, so going back
  // to change either leads to another reading.
  const defaults = useServerData(
    step === REVIEW_STEP ? `new-outlet-defaults:${copiedId ?? outlet.phone.countryCode}` : null,
    () => defaultsOf(outlet, surroundings.sibling),
  );
  const StepView = STEP_VIEWS[step];
  const shown = { outlet, countryCode, change, disabled: isBusy, ...surroundings, defaults: defaults.data };
  return (
    <FormScreenLayout
      title={title}
      subtitle={`Step ${step + 1} of ${NEW_OUTLET_STEPS.length} · ${NEW_OUTLET_STEPS[step]}`}
      onBack={onLeave}
      contentStyle={styles.body}
      footer={
        <Footer>
          {step > 0 ? (
            <Button title="Back" variant="outline" size="lg" disabled={isBusy} onPress={() => setStep(step - 1)} />
          ) : null}
          <Subject value={step}>
            <Button
              title={step === REVIEW_STEP ? 'Create outlet' : 'Continue'}
              size="lg"
              loading={isBusy}
              onPress={next}
              style={styles.next}
            />
          </Subject>
        </Footer>
      }
    >
      {StepView ? <StepView {...shown} /> : <ShopStep {...shown} nameError={nameError} />}
      {step === REVIEW_STEP ? <Hint>It can be opened on any till once it is created.</Hint> : null}
    </FormScreenLayout>
  );
}

/**
 * A separate component so that the bar can reach the full width while its buttons stay centred
 * within 640.
 */
function Footer({ children }: { children: React.ReactNode }) {
  const colors = useThemeColor();
  return (
    <View style={[styles.bar, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}>
      <View style={styles.buttons}>{children}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  body: { gap: 16 },
  bar: { borderTopWidth: 1, paddingHorizontal: 16, paddingVertical: 12 },
  buttons: { flexDirection: 'row', gap: 12, width: '100%', maxWidth: 640, alignSelf: 'center' },
  next: { flex: 1 },
});
