import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { answers, ask } from '../door'

export type PhotoBytes = Uint8Array<ArrayBuffer>

/** A photo that was just picked, or the path of a stored one. */
export type Photo = PhotoBytes | string

/** The bytes of a stored photo: none while they are on their way, `null` when this phone doesn't have them. */
export function usePhoto(path: string | undefined): PhotoBytes | null | undefined {
  const { data, isError } = useQuery(
    {
      queryKey: ['photo', path],
      queryFn: async () => ((await ask('shell', 'photo', path!)) as PhotoBytes | undefined) ?? null,
      enabled: path !== undefined,
      staleTime: 'static', // asked once, whatever changes: a path's content never does
    },
    answers,
  )
  return isError ? null : data
}

/**
 * An address under which the page can show a photo, for as long as it does. None while the photo is on its way,
 * `null` when this phone doesn't have it.
 */
export function usePhotoUrl(photo: Photo): string | null | undefined {
  const stored = usePhoto(typeof photo === 'string' ? photo : undefined)
  const bytes = typeof photo === 'string' ? stored : photo
  const [url, setUrl] = useState<string | null>()
  useEffect(() => {
    const made = bytes && URL.createObjectURL(new Blob([bytes]))
    setUrl(made)
    return () => {
      if (made) URL.revokeObjectURL(made)
    }
  }, [bytes])
  return url
}
