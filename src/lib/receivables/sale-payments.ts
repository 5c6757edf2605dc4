// The money that was put on one sale, as its readers get it.

export interface SaleStoreCreditApplied {
  creditTransactionId: string;
  amountCents: number;
  paymentCreatedAt: string | null;
  recordedByLabel: string | null;
}

export interface LegacySaleLinkedPayment extends SaleStoreCreditApplied {
  paymentType: string | null;
  paymentNotes: string | null;
  /** The whole payment, below 0 for money in. */
  signedAmountCents: number;
  chequeDetails: string | null;
}

export interface SalePaymentApplication extends LegacySaleLinkedPayment {
  allocationId: string;
  status: string;
  allocationCreatedAt: string | null;
  allocationUpdatedAt: string | null;
  paymentRecordedByLabel: string | null;
  serverNote: string | null;
}

export interface SaleUseCreditApplication {
  id: string;
  amountCents: number;
  createdAt: string | null;
  recordedByLabel: string | null;
}
