// What screens may ask of the device as it is. The rest of the platform is the kit's and the worker's.
export { isForgetfulTab, isInsideOtherApp } from '../platform/browser'
export { installNewVersion } from '../platform/new-version'
export { chooseFile, copyPicked } from '../platform/pickers'
export { filesCanLeave } from '../platform/share'
