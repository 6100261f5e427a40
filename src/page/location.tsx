/*
 * Gives a button that asks for the phone's position and hands a fix to `onFix`, or opens a dialog
 * that explains the problem. A problem arrives as a plain string, which picks the dialog's text
 * and ends its test id; whatever isn't a string counts as a fix. Either result is dropped once the
 * button has left the page.
 */
import MyLocationIcon from 'icon:my_location'
import { useEffect, useRef } from 'react'
import { type GpsProblem, locateCurrentPosition } from '../platform/location'
import type { GeoPointE6 } from '../shared/listing/map-point'
import { Button } from './buttons/button'
import { DialogFrame } from './dialogs/dialog-frame'
import { useFillingTask } from './feedback'
import { push } from './stack/stack'

/**
 * Keyed by the whole type: a problem added to `GpsProblem` without a text here doesn't compile.
 */
const gpsProblemTexts: Record<GpsProblem, string> = {
  denied:
    'Izin lokasi tidak diberikan. Tekan lagi lalu pilih "Izinkan" agar titik outlet bisa diambil dari GPS.',
  deniedForever:
    'Izin lokasi untuk aplikasi ini dimatikan. Buka Pengaturan HP → Izin → Lokasi, lalu pilih "Izinkan hanya saat aplikasi digunakan".',
  serviceOff: 'Lokasi (GPS) di HP ini mati. Nyalakan lokasi, lalu tekan lagi.',
  timeout: 'GPS belum mendapat sinyal. Pindah ke dekat pintu toko atau ke luar ruangan, lalu coba lagi.',
  failed: 'Lokasi HP tidak bisa dibaca. Tempel tautan Google Maps sebagai gantinya.',
}

interface CurrentLocationProps {
  onFix: (fix: GeoPointE6) => void
  /** The last fix wasn't good enough. */
  retry?: boolean
  testId?: string
}

/** Takes the phone's position, or says what stands in the way. */
export function UseCurrentLocationButton({ onFix, retry, testId }: CurrentLocationProps) {
  const isShown = useRef(false) // a fix may take twenty seconds
  useEffect(() => {
    // Set here and not only as a first value: React's strict mode runs the cleanup and then the
    // effect again on mounting, after which the ref would stay false.
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  const readGpsFix = useFillingTask(async () => {
    const result = await locateCurrentPosition()
    // Without this, a late result would fill a form the person has left, or push a dialog over
    // another page.
    if (!isShown.current) return
    if (typeof result === 'string') push(close => <GpsProblemDialog problem={result} close={close} />)
    else onFix(result)
  })
  const label = retry ? 'Coba lagi' : 'Pakai lokasi saat ini'
  return (
    <Button icon={<MyLocationIcon />} busy={readGpsFix.busy} onClick={readGpsFix} testId={testId}>
      {readGpsFix.busy ? 'Mencari lokasi…' : label}
    </Button>
  )
}

/** It only tells the way: a browser can't open the phone's settings. */
const GpsProblemDialog = ({ problem, close }: { problem: GpsProblem; close: () => void }) => (
  <DialogFrame
    title="Lokasi belum didapat"
    confirmLabel="Tutup"
    cancelLabel={null}
    onConfirm={close}
    onCancel={close}
    testId={`gps-problem-${problem}`}
  >
    {gpsProblemTexts[problem]}
  </DialogFrame>
)
