import type { Components, Theme } from '@mui/material/styles'

const tint = (percent: number) =>
  `linear-gradient(color-mix(in srgb, currentColor ${percent}%, transparent) 0 0)`

const pressedTint = tint(14)

/** The ground of the plain buttons that rows, tiles and keys are: a page has dozens, too many for Material's. */
export const tapArea = {
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  margin: 0,
  padding: 0,
  border: 0,
  backgroundColor: 'transparent',
  color: 'inherit',
  font: 'inherit',
  cursor: 'pointer',
  userSelect: 'none',
  // Only below a mouse: on a touch screen the row that comes to lie where the finger was would look chosen.
  '@media (hover: hover)': { '&:hover': { backgroundImage: tint(4) } },
  '&:active': { backgroundImage: pressedTint },
  '&:focus-visible': { outline: '3px solid currentColor', outlineOffset: -3 },
  '&:disabled': { cursor: 'default', backgroundImage: 'none' },
} as const

/** On a filled button the outline has the colour of the text: at the edge it would melt into the page. */
export const outlineWithinFill = { '&.Mui-focusVisible, &:focus-visible': { outlineOffset: -7 } }

/** How Material's components look here: large enough for a thumb and for eyes past sixty. */
export const componentLook: Components<Theme> = {
  MuiCssBaseline: {
    styleOverrides: {
      html: { height: '100%', WebkitTapHighlightColor: 'transparent' },
      body: { height: '100%', overscrollBehavior: 'none' },
      '#root': { height: '100%' },
    },
  },
  MuiButtonBase: {
    // Material's ripple and fading colours keep a slow phone busy while it should draw what was asked for.
    defaultProps: { disableRipple: true },
    styleOverrides: {
      root: {
        '&&': { transition: 'none' },
        '&:active': { backgroundImage: pressedTint },
        '&.Mui-focusVisible': { outline: '3px solid currentColor', outlineOffset: -3 },
      },
    },
  },
  MuiButton: {
    defaultProps: { disableElevation: true },
    styleOverrides: {
      root: {
        minWidth: 64,
        minHeight: 48,
        padding: '8px 20px',
        borderRadius: 26,
        variants: [
          {
            props: { variant: 'contained' },
            style: { minHeight: 52, padding: '8px 24px', ...outlineWithinFill },
          },
          { props: { variant: 'text' }, style: { minWidth: 48, padding: '8px 14px' } },
        ],
      },
    },
  },
  MuiIconButton: { styleOverrides: { root: { minWidth: 48, minHeight: 48 } } },
  MuiFab: {
    defaultProps: { color: 'primary' },
    styleOverrides: {
      root: {
        borderRadius: 16,
        ...outlineWithinFill,
        variants: [{ props: { variant: 'extended' }, style: { height: 56, padding: '0 20px', gap: 8 } }],
      },
    },
  },
  MuiPaper: { styleOverrides: { root: { backgroundImage: 'none' } } },
  MuiCard: {
    defaultProps: { variant: 'outlined' },
    styleOverrides: { root: { borderRadius: 16 } },
  },
  MuiCardContent: { styleOverrides: { root: { padding: 16, '&:last-child': { paddingBottom: 16 } } } },
  MuiAlert: {
    styleOverrides: {
      root: ({ theme, ownerState }) => {
        const colour = theme.vars!.palette[ownerState.color ?? ownerState.severity ?? 'success']
        return {
          borderRadius: 16,
          fontSize: theme.typography.body2.fontSize,
          variants: [
            {
              props: { variant: 'standard' },
              style: {
                backgroundColor: colour.container,
                color: colour.onContainer,
                '& .MuiAlert-icon': { color: 'inherit' },
              },
            },
          ],
        }
      },
    },
  },
  MuiTextField: { defaultProps: { fullWidth: true } },
  MuiInputBase: {
    styleOverrides: {
      input: {
        '&::placeholder': { opacity: 0.6 },
        scrollMargin: '56px 0 48px', // a field that comes into view brings its label and its note
      },
    },
  },
  MuiOutlinedInput: {
    styleOverrides: {
      notchedOutline: ({ theme }) => ({ borderColor: theme.vars!.palette.outline }),
    },
  },
  MuiFormHelperText: { styleOverrides: { root: { fontSize: '0.875rem', marginLeft: 4, marginRight: 4 } } },
  MuiCheckbox: { styleOverrides: { root: { padding: 12 } } },
  MuiRadio: { styleOverrides: { root: { padding: 12 } } },
  MuiSwitch: {
    styleOverrides: {
      root: { width: 52, height: 32, padding: 0, margin: 8, overflow: 'visible' },
      track: ({ theme }) => ({
        borderRadius: 16,
        boxSizing: 'border-box',
        border: `2px solid ${theme.vars!.palette.outline}`,
        backgroundColor: theme.vars!.palette.background.raised,
        opacity: 1,
      }),
      thumb: ({ theme }) => ({
        width: 16,
        height: 16,
        boxShadow: 'none',
        color: theme.vars!.palette.outline,
        transition: theme.transitions.create(['width', 'height', 'background-color'], { duration: 150 }),
      }),
      switchBase: ({ theme }) => ({
        width: 32,
        height: 32,
        padding: 0,
        // What takes the tap: the switch with its margin. Material's is wider, and lets the page slide sideways.
        '& .MuiSwitch-input': { top: -8, left: -8, width: 68, height: 48 },
        '&.Mui-checked': {
          transform: 'translateX(20px)',
          '& .MuiSwitch-input': { left: -28 },
          '& .MuiSwitch-thumb': { width: 24, height: 24, color: theme.vars!.palette.primary.contrastText },
          '& + .MuiSwitch-track': {
            opacity: 1,
            borderColor: theme.vars!.palette.primary.main,
            backgroundColor: theme.vars!.palette.primary.main,
          },
        },
        '&.Mui-disabled + .MuiSwitch-track': { opacity: 0.4 },
        // The thumb is too small to show what happens to it: it grows under the finger, and the track is outlined.
        '&:active': { backgroundImage: 'none' },
        '&&:active .MuiSwitch-thumb': { width: 28, height: 28 },
        '&.Mui-focusVisible': { outline: 'none' },
        '&.Mui-focusVisible + .MuiSwitch-track': {
          outline: `3px solid ${theme.vars!.palette.text.primary}`,
          outlineOffset: 2,
        },
      }),
    },
  },
  MuiChip: {
    styleOverrides: {
      root: {
        fontSize: '0.9375rem',
        variants: [
          {
            props: { clickable: true },
            style: { height: 40, borderRadius: 12, paddingInline: 4, '&:active': { boxShadow: 'none' } },
          },
          { props: { clickable: true, color: 'primary' }, style: outlineWithinFill },
        ],
      },
    },
  },
  MuiToggleButton: {
    styleOverrides: {
      root: { minHeight: 48, padding: '8px 16px', '&.Mui-selected': outlineWithinFill },
    },
  },
  MuiTab: { styleOverrides: { root: { minHeight: 48, fontSize: '0.9375rem' } } },
  MuiBottomNavigation: { styleOverrides: { root: { height: 72, backgroundColor: 'transparent' } } },
  MuiBottomNavigationAction: {
    styleOverrides: {
      root: ({ theme }) => ({
        gap: 4,
        minWidth: 64, // four fit on the narrowest phone
        padding: 0,
        '& .MuiSvgIcon-root': { boxSizing: 'content-box', padding: '4px 20px', borderRadius: 16 },
        '&:active': { backgroundImage: 'none' },
        '&:active .MuiSvgIcon-root': { backgroundImage: pressedTint },
        '&.Mui-selected .MuiSvgIcon-root': {
          backgroundColor: theme.vars!.palette.primary.container,
          color: theme.vars!.palette.primary.onContainer,
        },
      }),
      label: { '&, &.Mui-selected': { fontSize: '0.8125rem', fontWeight: 600 } },
    },
  },
  MuiListItemButton: { styleOverrides: { root: { minHeight: 56 } } },
  MuiListItemText: { defaultProps: { slotProps: { primary: { variant: 'body1' } } } },
  MuiMenu: { styleOverrides: { paper: { minWidth: 200 } } },
  MuiMenuItem: { styleOverrides: { root: { minHeight: 48, fontSize: '1.0625rem' } } },
  MuiDialog: {
    defaultProps: { fullWidth: true, maxWidth: 'xs' },
    styleOverrides: { paper: { borderRadius: 24, margin: 24, width: 'calc(100% - 48px)' } },
  },
  MuiDialogTitle: { styleOverrides: { root: { padding: '24px 24px 12px' } } },
  MuiDialogContent: { styleOverrides: { root: { padding: '0 24px 8px' } } },
  MuiDialogActions: { styleOverrides: { root: { padding: '12px 20px 20px', gap: 8, flexWrap: 'wrap' } } },
  MuiLinearProgress: {
    styleOverrides: {
      // A track in a tint of the bar's colour would look like a pale, full bar.
      root: ({ theme }) => ({
        height: 8,
        borderRadius: 4,
        backgroundColor: theme.vars!.palette.divider,
      }),
    },
  },
  MuiLink: { defaultProps: { underline: 'always' } },
}
