/** Puts a text on the clipboard. Call it at once when a button is pressed: the web view refuses it later, also after a
 * wait for the core's answer. So a text that is still to come is handed in as a promise; rejects as that does. */
export async function copyText(text: string | Promise<string>): Promise<void> {
  const content = Promise.resolve(text).catch(() => {
    // The web view would copy a reason that is a mere text.
    throw new Error("There is no text to copy.");
  });
  const item = new ClipboardItem({ "text/plain": content });
  await Promise.all([text, navigator.clipboard.write([item])]);
}
