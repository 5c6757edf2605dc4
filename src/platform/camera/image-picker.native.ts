import * as ImagePicker from 'expo-image-picker';
import type { ImagePickerPlatform } from './image-picker';

export type { ImagePermission, ImagePickerPlatform, PickedImages, PickRequest } from './image-picker';

export const imagePicker: ImagePickerPlatform = {
  hasCropStep: true,
  camera: { get: ImagePicker.getCameraPermissionsAsync, request: ImagePicker.requestCameraPermissionsAsync },
  mediaLibrary: {
    get: () => ImagePicker.getMediaLibraryPermissionsAsync(),
    request: () => ImagePicker.requestMediaLibraryPermissionsAsync(),
  },
  takePhoto: (request) => ImagePicker.launchCameraAsync({ mediaTypes: ['images'], ...request }),
  chooseImages: ({ limit = 1, ...request }) =>
    ImagePicker.launchImageLibraryAsync({
      mediaTypes: ['images'],
      ...request,
      allowsMultipleSelection: limit > 1,
      selectionLimit: limit,
    }),
};
