export { IntakeLibraryBrowser } from './IntakeLibraryBrowser';
