// Identity papers on their way to the image host.

export { KYC_MAX_FILE_SIZE_KB, KycUploadError, prepareKycFileForUpload } from './prepare';
export { uploadKycDocument, uploadUserIdentityDocument } from './upload';
