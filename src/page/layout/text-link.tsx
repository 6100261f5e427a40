import { openAddress } from '../sharing'
import styles from './text.module.css'

const openExternalLink = (address: string) =>
  openAddress(address, `Tidak bisa membuka ${address}. Buka alamat itu di browser.`)

/** Words within a text that open a web page outside of the program. */
export const TextLink = ({ address, children }: { address: string; children: string }) => (
  <a
    className={styles.link}
    href={address}
    onClick={event => {
      event.preventDefault()
      openExternalLink(address)
    }}
  >
    {children}
  </a>
)
