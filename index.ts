// What the engine lacks, before any module asks for it.
import './src/platform/engine';
// Before the router reads the address.
import './src/platform/screen/opening-address';
import 'expo-router/entry';
// It has to hear of a step back before the router, which listens once it is drawn.
import './src/platform/screen/modal-dismiss';
// The system may start the application for one of these alone.
import './src/services/device/os-task';
import './src/services/device/push/os-task';
