/*
 * Holds the state and the actions of a supplier import, from the picked file to the server's
 * answer. Reading a file gives a suggested mapping, reviewing applies the mapping and asks the
 * server what would become of each row, and importing sends the rows of that plan. Each action
 * moves to the next step only after its work succeeded, so a failure leaves the user where they
 * were, with a message.
 */
import { useRef, useState } from 'react';
import { usePlace } from '@/components/place';
import { findCountryByCode } from '@/lib/countries/country-dial-codes';
import { decodeBulkImportBytes } from '@/lib/documents/decode-text';
import { newId } from '@/lib/ids';
import {
  type AppliedSupplierRow,
  applySupplierMapping,
  type SupplierMapping,
  type SupplierSniff,
  sniffSupplierCsv,
} from '@/lib/stock/supplier-import/columns';
import {
  buildSupplierReviewRows,
  countSupplierImport,
  reviewLinesToInclude,
  type SupplierImportResult,
  type SupplierReviewRow,
} from '@/lib/stock/supplier-import/plan';
import { messageOr } from '@/lib/values/error-message';
import { pickFile } from '@/platform/files/pick-file';
import { importMerchantSuppliers, planMerchantSupplierImport } from '@/services/catalog/business-api-service';

export type SupplierImportStep = 'file' | 'match' | 'review' | 'result';

interface Plan {
  /** Sent with every try, so that one whose answer got lost makes nobody twice. */
  importId: string;
  /**
   * The rows as mapped for the review. The import sends these and doesn't map again, so what is
   * imported is what was checked.
   */
  applied: readonly AppliedSupplierRow[];
  truncated: boolean;
  rows: readonly SupplierReviewRow[];
}

export function useSupplierImport(merchantId: string) {
  const { countryCode } = usePlace();
  const [step, setStep] = useState<SupplierImportStep>('file');
  const [file, setFile] = useState<{ name: string; sniff: SupplierSniff } | null>(null);
  const [mapping, setMapping] = useState<SupplierMapping>([]);
  const [plan, setPlan] = useState<Plan | null>(null);
  const [includeReview, setIncludeReview] = useState(false);
  const [result, setResult] = useState<SupplierImportResult | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // A ref, because state changes only with the next render: two taps before it would both still
  // see isBusy as false.
  const isUnderWay = useRef(false);

  /** One at a time, whatever is tapped twice. */
  async function attempt(work: () => Promise<void>, otherwise: string) {
    // A second call is dropped, not queued.
    if (isUnderWay.current) return;
    isUnderWay.current = true;
    setError(null);
    setIsBusy(true);
    // Catching here lets the two resets below run after a failure too; otherwise every later
    // attempt would be blocked.
    await work().catch((failure) => setError(messageOr(failure, otherwise)));
    isUnderWay.current = false;
    setIsBusy(false);
  }

  async function readFile() {
    const picked = await pickFile();
    // Closing the picker without a file changes neither the step nor an earlier file.
    if (!picked) return;
    const sniff = sniffSupplierCsv(decodeBulkImportBytes(picked.bytes, 'supplier list'));
    // Thrown before any state is set, so an unreadable file doesn't replace a good one.
    if (sniff.error) throw new Error(sniff.error);
    setFile({ name: picked.name, sniff });
    setMapping(sniff.suggestedMapping);
    setStep('match');
  }

  return {
    ...{ step, setStep, file, mapping, setMapping, plan, includeReview, setIncludeReview, result, isBusy, error },
    count: countSupplierImport(plan?.rows ?? [], includeReview),
    // Not as an attempt: some browsers never tell that the picker was closed without a file.
    chooseFile: () =>
      readFile().then(
        () => setError(null),
        (failure) => setError(messageOr(failure, 'Could not read this file.')),
      ),
    review: () =>
      attempt(async () => {
        if (!file) return;
        // With no known country the dial code is empty, and the mapping runs without one.
        const dialCode = findCountryByCode(countryCode ?? '')?.dialCode ?? '';
        const { rows: applied, truncated } = applySupplierMapping(file.sniff, mapping, dialCode);
        const { entries } = await planMerchantSupplierImport(
          merchantId,
          applied.map(({ row }) => row),
        );
        // Each review gets a new import id, while repeated tries of one plan share theirs. The id
        // thus belongs to one set of rows.
        setPlan({ importId: newId(), applied, truncated, rows: buildSupplierReviewRows(applied, entries) });
        // The doubtful rows may be different ones now, so an earlier consent doesn't carry over.
        setIncludeReview(false);
        setStep('review');
      }, 'Could not check this file.'),
    startImport: () =>
      attempt(async () => {
        if (!plan) return;
        // The plan stays as it is if this fails, so trying again sends the same id and rows, with
        // the doubtful lines chosen by the current state of the box.
        const answer = await importMerchantSuppliers(merchantId, {
          import_id: plan.importId,
          rows: plan.applied.map(({ row }) => row),
          include_lines: reviewLinesToInclude(plan.rows, includeReview),
        });
        setResult(answer);
        setStep('result');
      }, 'The import didn’t go through. Try again: nobody is added twice.'),
  };
}

export type SupplierImport = ReturnType<typeof useSupplierImport>;
