/**
 * In a browser a list inside another never scrolls, and one in a dialog counts as inside the list that the dialog was
 * opened from. Around the dialog this ends that.
 */
export { VirtualizedListContextResetter as OwnLists } from 'react-native-web/dist/vendor/react-native/VirtualizedList/VirtualizedListContext';
