/** A file of a zip archive that has not been unpacked yet. */
export interface ArchiveEntry {
  readonly name: string;
  /** Its size in bytes, as the archive's directory declares it. */
  readonly size: number;
  /** Fails when the entry is damaged, and as soon as it yields more than it declares. */
  read(): Promise<Uint8Array>;
}

/**
 * Lists the files of a zip archive in the order of its directory, without folders, and fails on bytes that are no
 * archive. In Node this is `openZip` of `zip.ts`, in a page `openZipInPage` of `zip-in-page.ts`.
 */
export type OpenArchive = (bytes: Uint8Array) => Promise<ArchiveEntry[]>;
