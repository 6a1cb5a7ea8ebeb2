/** The kinds of file that the application opens, under the names by which Windows knows them. */
const FILE_ASSOCIATIONS = [
  { id: "Tavri.Document", extensions: ["docx", "doc"] },
  { id: "Tavri.Spreadsheet", extensions: ["xlsx"] },
  { id: "Tavri.SpreadsheetMacro", extensions: ["xlsm"] },
  { id: "Tavri.SpreadsheetLegacy", extensions: ["xls"] },
  { id: "Tavri.Csv", extensions: ["csv"] },
  { id: "Tavri.Presentation", extensions: ["pptx"] },
  { id: "Tavri.PresentationLegacy", extensions: ["ppt"] },
  { id: "Tavri.Pdf", extensions: ["pdf"] },
  { id: "Tavri.Markdown", extensions: ["md", "markdown"] },
  { id: "Tavri.Mdx", extensions: ["mdx"] },
  { id: "Tavri.ThreeD", extensions: ["tv3d"] },
] as const;

const ASSOCIATION_DESCRIPTION = "Soạn thảo tài liệu, bảng tính, trình chiếu, PDF và Markdown";
const USER = "HKEY_CURRENT_USER\\Software";
const CAPABILITIES = "Software\\Tavri\\Capabilities";

/** One value of the registry; the empty name stands for a key's default value. */
export interface RegistryEntry {
  readonly key: string;
  readonly name: string;
  readonly value: string;
}

/** Everything that makes Windows offer this executable for its files, for the current user alone. */
export function buildAssociationEntries(executable: string): RegistryEntry[] {
  const entry = (key: string, name: string, value: string) => ({ key, name, value });
  const command = `"${executable}" "%1"`;
  const opens = (key: string) =>
    entry(`${USER}\\Classes\\${key}\\shell\\open\\command`, "", command);
  const capabilities = `HKEY_CURRENT_USER\\${CAPABILITIES}`;
  return [
    opens("Applications\\Tavri.exe"),
    ...FILE_ASSOCIATIONS.flatMap(({ id, extensions }) => [
      opens(id),
      ...extensions.flatMap(extension => [
        entry(`${USER}\\Classes\\.${extension}`, "", id),
        entry(`${USER}\\Classes\\.${extension}\\OpenWithProgids`, id, ""),
        entry(`${capabilities}\\FileAssociations`, `.${extension}`, id),
      ]),
    ]),
    entry(capabilities, "ApplicationName", "Tavri"),
    entry(capabilities, "ApplicationDescription", ASSOCIATION_DESCRIPTION),
    entry(`${USER}\\RegisteredApplications`, "Tavri", CAPABILITIES),
  ];
}

/** The entries as a file that the registry program imports. */
export function regFileText(entries: readonly RegistryEntry[]): string {
  const quoted = (text: string) => `"${text.replace(/[\\"]/g, "\\$&")}"`;
  const groups = Map.groupBy(entries, ({ key }) => key);
  const lines = [...groups].flatMap(([key, values]) => [
    `[${key}]`,
    ...values.map(({ name, value }) => `${name === "" ? "@" : quoted(name)}=${quoted(value)}`),
    "",
  ]);
  return ["Windows Registry Editor Version 5.00", "", ...lines].map(line => `${line}\r\n`).join("");
}
