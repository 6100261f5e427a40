// What screens may ask of the device as it is. The rest of the platform is the kit's and the worker's.
export { installNewVersion } from '../platform/new-version'
export { isForgetfulTab } from '../platform/persistence'
export { chooseFile } from '../platform/pickers'
