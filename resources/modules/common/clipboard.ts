/** What a paste by the keyboard would be given. */
export async function clipboardNow(): Promise<DataTransfer> {
  const transfer = new DataTransfer();
  // Cleaned by the browser, the HTML of office programs would have no equations.
  const asWritten: object = { unsanitized: ["text/html"] };
  const read = navigator.clipboard.read as (options?: object) => Promise<ClipboardItems>;
  for (const item of await read.call(navigator.clipboard, asWritten))
    for (const type of item.types) {
      const content = await item.getType(type);
      if (type.startsWith("text/")) transfer.setData(type, await content.text());
      else transfer.items.add(new File([content], "", { type }));
    }
  return transfer;
}

/** Milliseconds. After that the user has turned elsewhere. */
const LONGEST_WAY_BACK = 1000;

/**
 * Ends when the page has the keyboard, without which nothing can be written after the event of a copy: what is chosen in
 * the window's menu may come here a moment before that. Ends soon in any case.
 */
export async function keyboardBack(): Promise<void> {
  if (document.hasFocus()) return;
  await new Promise(resolve => {
    addEventListener("focus", resolve, { once: true });
    setTimeout(resolve, LONGEST_WAY_BACK);
  });
}
