/*
 * Takes a map point as pasted link, typed coordinates or GPS fix, and shows how it was understood.
 * The `PointEntry` from the parent is the only source: it is parsed anew on each render, and both
 * typing and a GPS fix replace it through `onChange`. The map button is exported to open any point
 * in the same way.
 */
import MapIcon from 'icon:map'
import { Button, ButtonRow } from '../../page/buttons/button'
import { TextField } from '../../page/fields/text-field'
import { Stack } from '../../page/layout/stacks'
import { Note } from '../../page/layout/text'
import { UseCurrentLocationButton } from '../../page/location'
import { NoticeCard } from '../../page/rows/notice-card'
import { openAddress } from '../../page/sharing'
import {
  currentGpsPoint,
  entryOfGpsFix,
  formatAccuracyMetres,
  formatE6Degrees,
  type GeoPointE6,
  isGoodGpsAccuracy,
  type PointE6,
  type PointEntry,
  parseEditorPoint,
} from '../../shared/listing/map-point'

interface PointFieldProps {
  value: PointEntry
  onChange: (value: PointEntry) => void
  country: string
  /** While the field is empty. */
  help: string
  /** What to say of a point that was understood. */
  confirmation: (point: PointE6, isFromGps: boolean) => string | undefined
  /**
   * Gives way to the parser's own message when the text cannot be read, as that one is more exact.
   */
  error?: string
}

/** A point on the map: pasted as a link, typed, or taken from the GPS. */
export function PointField({ value, onChange, country, help, confirmation, error }: PointFieldProps) {
  // Has three outcomes: nothing for an empty field, which shows the help text; a point; or a
  // failure with its message.
  const parse = parseEditorPoint(value, country)
  const point = parse?.ok ? parse : undefined
  // Defined only when the entry counts as coming from the GPS. It decides the accuracy badge, the
  // wording of the confirmation and whether the location button offers a retry, which it does for
  // a weak fix.
  const fix = currentGpsPoint(value)
  const understood = point && confirmation(point, fix !== undefined)
  return (
    <Stack gap="small">
      <TextField
        label="Tempel tautan Google Maps atau koordinat"
        hint="-6.914744, 107.609810"
        kind="code"
        lines={1}
        value={value.text}
        onChange={text => onChange({ ...value, text })}
        help={parse ? undefined : help}
        error={parse && !parse.ok ? parse.message : error}
        testId="pp-point"
      />
      {understood && (
        <Note tone="success" strong>
          {understood}
        </Note>
      )}
      <ButtonRow>
        <UseCurrentLocationButton
          onFix={taken => onChange(entryOfGpsFix(taken))}
          retry={fix && !isGoodGpsAccuracy(fix.accuracyM)}
          testId="pp-gps"
        />
        <CheckOnMapButton point={point} testId="pp-check-map" />
      </ButtonRow>
      {fix && <GpsAccuracyBadge fix={fix} />}
    </Stack>
  )
}

/**
 * The check inside the click handler repeats `disabled` because the type of `point` still allows
 * undefined there.
 */
export const CheckOnMapButton = ({ point, testId }: { point: PointE6 | undefined; testId: string }) => (
  <Button icon={<MapIcon />} disabled={!point} onClick={() => point && openMapPoint(point)} testId={testId}>
    Cek di peta
  </Button>
)

/** By its web address, which a phone hands to its map program: whether a "geo:" link opened, no browser tells. */
function openMapPoint({ latE6, lngE6 }: PointE6) {
  // Six decimals keep the full precision of the E6 integers: a `latE6` of -6914744 goes out as
  // -6.914744, latitude first.
  const query = `${formatE6Degrees(latE6, 6)},${formatE6Degrees(lngE6, 6)}`
  const failure = 'Tidak ada aplikasi peta atau browser untuk membuka titik ini'
  openAddress(`https://www.google.com/maps/search/?api=1&query=${query}`, failure)
}

/**
 * A good fix gets a short note; a weak one gets a warning with advice on trying again, but the
 * point remains in the field either way.
 */
function GpsAccuracyBadge({ fix }: { fix: GeoPointE6 }) {
  const accuracy = formatAccuracyMetres(fix.accuracyM)
  return isGoodGpsAccuracy(fix.accuracyM) ? (
    <Note tone="success" testId="gps-accuracy">
      Dari GPS · {accuracy}
    </Note>
  ) : (
    <NoticeCard tone="warning" testId="gps-weak">
      Akurasi {accuracy} masih kurang tepat. Pindah ke dekat pintu toko, tunggu sebentar, lalu tekan "Coba
      lagi".
    </NoticeCard>
  )
}
