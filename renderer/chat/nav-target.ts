const numbered = /^(?:docnav:\/\/block|pdfnav:\/\/page|mdnav:\/\/block)\/(.*)$/s;

/** Links that lead into the active document. */
export const isNavLink = (address: string) => /^(docnav|sheetnav|pdfnav|mdnav):\/\//.test(address);

/** What the active document is told to show: the number of a block or a page, else the link as it was written. */
export function navTarget(address: string): number | string {
  const rest = numbered.exec(address)?.[1];
  const number = Number(rest ?? Number.NaN);
  return Number.isInteger(number) ? number : written(address);
}

/** The Markdown parser encodes what is no plain letter, as in the name of a sheet. */
function written(address: string): string {
  try {
    return decodeURI(address);
  } catch {
    return address;
  }
}
