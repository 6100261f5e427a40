/** A file that lies beside the page. The service worker keeps it, so it comes without a network too. */
export async function readShippedText(name: string): Promise<string> {
  // Scripts lie one folder below the page, in a build (assets/) as in development (src/).
  const response = await fetch(new URL(`../${name}`, location.href))
  if (!response.ok) throw new Error(`${name}: HTTP ${response.status}`)
  return response.text()
}
