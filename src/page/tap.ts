import { confirmDialog } from './dialogs/dialogs'

/**
 * Opens another program, or copies. Browsers allow that only shortly after a tap: some for five seconds, others for
 * one. Where the work before took longer and the browser refuses, asks for a new tap and tries once more.
 */
export async function withinTap<End>(
  attempt: () => Promise<End | 'refused'>,
  question: string,
  button: string,
  body?: string,
): Promise<End | 'refused' | 'left'> {
  const end = await attempt()
  if (end !== 'refused') return end
  return (await confirmDialog(question, button, { body })) ? attempt() : 'left'
}
