// Photos on their way to the image host: of products, shelves, cheques and papers.

export { compressImageUnderCap, ensureFileUri, getImageSizeBytes, optimiseImageAsset } from './prepare';
export { type UploadedImage, uploadProductImage } from './upload';
