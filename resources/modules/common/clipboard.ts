/** What a paste by the keyboard would be given. */
export async function clipboardNow(): Promise<DataTransfer> {
  const transfer = new DataTransfer();
  for (const item of await navigator.clipboard.read())
    for (const type of item.types) {
      const content = await item.getType(type);
      if (type.startsWith("text/")) transfer.setData(type, await content.text());
      else transfer.items.add(new File([content], "", { type }));
    }
  return transfer;
}
