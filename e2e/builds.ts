/** The build without a server is served here; the stand-in servers take the nine ports after it. */
export const port = Number(process.env.E2E_PORT ?? 4273)

export const buildWithoutServer = 'node_modules/.e2e'
export const buildWithServer = 'node_modules/.e2e-server'
