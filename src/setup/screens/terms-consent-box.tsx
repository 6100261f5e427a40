import Link from '@mui/material/Link'
import { CheckRow } from '../../page/fields/choice-rows'
import { openAddress } from '../../page/sharing'
import { terms } from '../../shared/terms'

interface TermsConsentBoxProps {
  value: boolean
  onChange: (accepted: boolean) => void
}

/** Whoever creates a group has read the maker's two documents. A tap on one of their names opens it. */
export function TermsConsentBox({ value, onChange }: TermsConsentBoxProps) {
  return (
    <div data-testid="terms-accept">
      <CheckRow
        label={
          <>
            Saya sudah membaca dan menyetujui{' '}
            <DocumentLink name="Syarat Layanan" address={terms.termsAddress} /> dan{' '}
            <DocumentLink name="Kebijakan Privasi" address={terms.privacyAddress} /> Lumeka
          </>
        }
        value={value}
        onChange={onChange}
        testId="terms-accept-box"
      />
    </div>
  )
}

const DocumentLink = ({ name, address }: { name: string; address: string }) => (
  <Link
    href={address}
    onClick={event => {
      event.preventDefault()
      openAddress(address, `Tidak bisa membuka ${address}. Buka alamat itu di browser.`)
    }}
    sx={{ fontWeight: 600 }}
  >
    {name}
  </Link>
)
