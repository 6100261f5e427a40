import { CheckRow } from '../../page/fields/choice-rows'
import { TextLink } from '../../page/layout/text-link'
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
            Saya sudah membaca dan menyetujui <TextLink address={terms.termsAddress}>Syarat Layanan</TextLink>{' '}
            dan <TextLink address={terms.privacyAddress}>Kebijakan Privasi</TextLink> Lumeka
          </>
        }
        value={value}
        onChange={onChange}
        testId="terms-accept-box"
      />
    </div>
  )
}
