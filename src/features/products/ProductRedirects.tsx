import { Redirect } from 'expo-router';

// These jobs are done in the Control Centre; the addresses stay for the links that lead to them.

export const BulkProductRedirect = () => <Redirect href="/merchant/bulk" />;
export const ProductGalleryRedirect = () => <Redirect href="/merchant/gallery" />;
export const ClassifyProductsRedirect = () => <Redirect href="/merchant/classify" />;
