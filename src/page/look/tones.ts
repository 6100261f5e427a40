/** What a colour means: all is well, look here, something is wrong, good to know, nothing special. */
export type Tone = 'success' | 'warning' | 'error' | 'info' | 'neutral'
