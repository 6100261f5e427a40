import { useEffect, useState } from 'react'

/** An address under which the page can show a photo, for as long as it does. */
export function usePhotoUrl(photo: Blob | undefined): string | undefined {
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    const made = photo && URL.createObjectURL(photo)
    setUrl(made)
    return () => {
      if (made) URL.revokeObjectURL(made)
    }
  }, [photo])
  return url
}
