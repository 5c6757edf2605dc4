export { SingleFulfillmentPrototypeScreen as default } from '@/features/orders/prototypes/single/SingleFulfillmentPrototypeScreen';
