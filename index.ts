import 'expo-router/entry';
// The system may start the application for one of these alone.
import './src/services/device/os-task';
import './src/services/device/push/os-task';
