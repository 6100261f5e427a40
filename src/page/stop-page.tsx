import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CssBaseline from '@mui/material/CssBaseline'
import { ThemeProvider } from '@mui/material/styles'
import Typography from '@mui/material/Typography'
import { appTheme } from './app-frame'

interface StopPageProps {
  title: string
  text: string
  detail?: string
  action: string
  onAction: () => void
}

/** Stands in place of the whole program when it can't run. */
export function StopPage({ title, text, detail, action, onAction }: StopPageProps) {
  return (
    <ThemeProvider theme={appTheme}>
      <CssBaseline />
      <Box
        component="main"
        sx={{
          minHeight: '100%',
          display: 'flex',
          flexDirection: 'column',
          alignItems: 'center',
          justifyContent: 'center',
          gap: 2,
          p: 4,
          textAlign: 'center',
          overflowWrap: 'anywhere',
        }}
      >
        <Typography variant="h6" component="h1">
          {title}
        </Typography>
        <Typography sx={{ maxWidth: 440 }}>{text}</Typography>
        {detail && (
          <Typography variant="body2" color="text.secondary" sx={{ maxWidth: 440 }}>
            {detail}
          </Typography>
        )}
        <Button variant="contained" onClick={onAction} sx={{ mt: 1 }}>
          {action}
        </Button>
      </Box>
    </ThemeProvider>
  )
}
