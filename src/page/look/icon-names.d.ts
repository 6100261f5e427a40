/** Any of Material's symbols by its name: `import PaidIcon from 'icon:check_circle'`, or `'icon:check_circle-fill'`. */
declare module 'icon:*' {
  const Icon: () => import('react').ReactElement
  export default Icon
}
