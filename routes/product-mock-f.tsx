/*
 * Renders the shared mock screen, with a fixed id instead of a route parameter.
 */
import { ProductHtmlMockScreen } from '@/features/organisation/archive/ProductHtmlMockScreen';

export default () => <ProductHtmlMockScreen id="product_mock_f" />;
