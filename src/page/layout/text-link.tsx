import { openAddress } from '../sharing'
import styles from './text.module.css'

/** Words within a text that open a web page outside of the program. */
export const TextLink = ({ address, children }: { address: string; children: string }) => (
  <a
    className={styles.link}
    href={address}
    onClick={event => {
      event.preventDefault()
      openAddress(address, `Tidak bisa membuka ${address}. Buka alamat itu di browser.`)
    }}
  >
    {children}
  </a>
)
