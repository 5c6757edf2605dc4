// Identity papers on their way to the image host.

export { KYC_MAX_FILE_SIZE_KB, type KycFileOptions, KycUploadError, prepareKycFileForUpload } from './prepare';
export { type KycUpload, uploadKycDocument, uploadUserIdentityDocument } from './upload';
