import 'expo-router/entry';
// The system may start the application for this alone.
import './src/services/device/os-task';
