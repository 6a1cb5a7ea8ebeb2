/** What some system refuses in file names; `..` leads to another folder. */
const unfitForNames = /[/\\:*?"<>|]|\.\./;
/** Windows takes these for devices, whatever ending stands behind them. */
const devices = /^(con|prn|aux|nul|com\d|lpt\d)\s*(\.|$)/i;

/** Whether a title, with an extension behind it, names a file on any system. */
export function isFileName(title: string): boolean {
  const name = title.trim();
  return name !== "" && !unfitForNames.test(`${name}.x`) && !devices.test(name);
}
