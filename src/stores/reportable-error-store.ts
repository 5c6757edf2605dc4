import { create } from 'zustand';

interface ReportableError {
  title: string;
  message: string;
  /** Where it happened, for a report to support. */
  screen: string | null;
  action: string | null;
  error: unknown;
}

interface ReportableErrorStore extends ReportableError {
  visible: boolean;
  show(report: Partial<ReportableError> & Pick<ReportableError, 'message'>): void;
  hide(): void;
}

/** The one dialog for a failure that a person may want to tell support about. */
export const useReportableErrorStore = create<ReportableErrorStore>()((set) => ({
  visible: false,
  title: 'Error',
  message: '',
  screen: null,
  action: null,
  error: null,
  show: ({ title = 'Error', message, screen = null, action = null, error = null }) =>
    set({ visible: true, title, message, screen, action, error }),
  hide: () => set({ visible: false }),
}));

export const showReportableError: ReportableErrorStore['show'] = (report) =>
  useReportableErrorStore.getState().show(report);
