import { argbFromHex, Hct, hexFromArgb } from '@material/material-color-utilities'
import { type CssVarsThemeOptions, createTheme, type PaletteOptions } from '@mui/material/styles'
import { editionProfileVivov } from '../shared/identity'
import { componentLook } from './theme-components'

declare module '@mui/material/styles' {
  /** A quiet area in the colour's tint and the text that stands on it: `sx={{ bgcolor: 'warning.container' }}`. */
  interface PaletteColor {
    container: string
    onContainer: string
  }
  interface SimplePaletteColorOptions {
    container?: string
    onContainer?: string
  }
  interface TypeBackground {
    /** Areas that lie above the page without a shadow: sheets, menus, pressed rows. */
    raised: string
  }
  interface Palette {
    /** Borders of things that can be filled in or tapped; `divider` is for lines that only part. */
    outline: string
  }
  interface PaletteOptions {
    outline?: string
  }
}

/** Digits of one width, so that amounts below one another line up. */
export const tabularFigures = { fontVariantNumeric: 'tabular-nums' } as const

/** From this window width on there is room for two panes. */
export const wideLayoutPx = 840

const seed = Hct.fromInt(argbFromHex(editionProfileVivov.seedColor))

function tones(hue: number, chroma: number) {
  return (tone: number) => hexFromArgb(Hct.from(hue, chroma, tone).toInt())
}

const primary = tones(seed.hue, Math.max(seed.chroma, 48))
const secondary = tones(seed.hue, 16)
const neutral = tones(seed.hue, 2)
const error = tones(25, 84)
const warning = tones(75, 60)
const success = tones(150, 48)

type Tones = ReturnType<typeof tones>

const onLight = (at: Tones, mainTone = 40) => ({
  main: at(mainTone),
  light: at(50),
  dark: at(Math.min(mainTone, 30)),
  contrastText: at(100),
  container: at(90),
  onContainer: at(10),
})

const onDark = (at: Tones) => ({
  main: at(80),
  light: at(90),
  dark: at(70),
  contrastText: at(20),
  container: at(30),
  onContainer: at(90),
})

const light: PaletteOptions = {
  primary: onLight(primary, Math.min(seed.tone, 40)), // a dark seed is used as it stands
  secondary: onLight(secondary),
  error: onLight(error),
  warning: onLight(warning),
  success: onLight(success),
  info: onLight(secondary),
  background: { default: neutral(97), paper: neutral(100), raised: neutral(94) },
  text: { primary: neutral(10), secondary: neutral(35), disabled: neutral(60) },
  divider: neutral(87),
  outline: neutral(50),
}

const dark: PaletteOptions = {
  primary: onDark(primary),
  secondary: onDark(secondary),
  error: onDark(error),
  warning: onDark(warning),
  success: onDark(success),
  info: onDark(secondary),
  background: { default: neutral(6), paper: neutral(12), raised: neutral(20) },
  text: { primary: neutral(92), secondary: neutral(75), disabled: neutral(50) },
  divider: neutral(26),
  outline: neutral(60),
}

const fontFamily = "system-ui, Roboto, 'Noto Sans', 'Segoe UI', sans-serif" // the phone's own: nothing is fetched

/** Follows the system's light or dark setting, unless told by which attribute or class the page chooses. */
export function buildAppTheme(
  colorSchemeSelector: NonNullable<CssVarsThemeOptions['colorSchemeSelector']> = 'media',
) {
  return createTheme({
    cssVariables: { colorSchemeSelector },
    colorSchemes: { light: { palette: light }, dark: { palette: dark } },
    shape: { borderRadius: 12 },
    motion: { reducedMotion: 'system' },
    typography: {
      fontFamily,
      h4: { fontSize: '1.75rem', fontWeight: 600, lineHeight: 1.25 },
      h5: { fontSize: '1.5rem', fontWeight: 600, lineHeight: 1.3 },
      h6: { fontSize: '1.25rem', fontWeight: 600, lineHeight: 1.3 },
      subtitle1: { fontSize: '1.0625rem', fontWeight: 600, lineHeight: 1.4 },
      subtitle2: { fontSize: '0.9375rem', fontWeight: 600, lineHeight: 1.4 },
      body1: { fontSize: '1.0625rem', lineHeight: 1.45 },
      body2: { fontSize: '0.9375rem', lineHeight: 1.45 },
      caption: { fontSize: '0.8125rem', lineHeight: 1.4 },
      button: { fontSize: '1rem', fontWeight: 600, lineHeight: 1.5, textTransform: 'none' },
    },
    components: componentLook,
  })
}
