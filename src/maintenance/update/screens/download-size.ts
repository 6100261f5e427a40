/** "5,1 MB", and from ten on "24 MB". */
export function formatDownloadSize(bytes: number): string {
  const megabytes = bytes / 2 ** 20
  return `${megabytes.toFixed(megabytes < 10 ? 1 : 0).replace('.', ',')} MB`
}
