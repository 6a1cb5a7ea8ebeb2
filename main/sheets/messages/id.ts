/*
 * Holds the Indonesian texts of the sheets module, which index.ts registers under the language
 * code "id" and sheetsText reads by key. The constant's name is that code and not an identifier of
 * something.
 */
import type { en } from "./en.ts";

/**
 * The type demands each key of the English table, yet it accepts any string, so a broken
 * {provider}, {path}, {count} or {name} would go unnoticed until shown. "{count} perubahan" is
 * right for one and for many without a plural form. The curly quotation marks inside the texts
 * don't end the strings. errDiskChanged and menuSaveAs name the same command, so a new wording has
 * to go into both.
 */
export const id: typeof en = {
  filterSpreadsheets: "Lembar Bentang",
  filterXlsx: "Buku Kerja Excel",
  filterXlsm: "Buku Kerja Excel dengan Makro",
  errNotLoggedIn: "Belum masuk ke Dunmo: klik “Masuk ke Dunmo” di bawah, masuk, lalu coba lagi",
  errNoApiKey: "Kunci API untuk {provider} belum diatur",
  errNoModel: "Nama model belum diatur",
  errImgAbsPath: "Jalur gambar harus absolut.",
  errImgNotFound: "File gambar tidak ditemukan: {path}",
  errImgTooLarge20: "Gambar melebihi 20MB dan tidak dapat disisipkan.",
  errImgBadType: "File ini bukan gambar PNG/JPEG/GIF.",
  errDiskChanged: "Buku kerja berubah di disk setelah dibuka — gunakan Simpan Sebagai.",
  autosaveFoundBody:
    "Ada perubahan yang belum disimpan dari sesi terakhir Anda. Pulihkan versi yang disimpan otomatis? Menyimpan setelah pemulihan akan menimpa file asli.",
  menuFile: "File",
  menuOpenWorkbook: "Buka Buku Kerja…",
  menuSaveAs: "Simpan Sebagai…",
  menuExportPdf: "Ekspor PDF…",
  menuClose: "Tutup",
  menuQuit: "Keluar",
  menuEdit: "Edit",
  menuUndo: "Urungkan",
  menuRedo: "Ulangi",
  closeUnsavedMsg: "{count} perubahan belum disimpan",
  closeUnsavedDetail: "Perubahan Anda akan hilang jika ditutup tanpa menyimpan.",
  csvSaveAsNotice:
    "File CSV tidak dapat menyimpan pemformatan — menyimpan sebagai .xlsx mempertahankan semua perubahan Anda.",
  menuExportCsv: "Ekspor CSV…",
  filterCsv: "CSV (dipisahkan koma)",
  csvFormulaLossMsg: "Lembar ini berisi rumus yang tidak dapat disimpan oleh CSV.",
  csvFormulaLossDetail:
    "CSV hanya menyimpan nilai — rumus diganti dengan hasilnya saat ini, dan pemformatan hilang.",
  csvKeepXlsxBtn: "Simpan sebagai .xlsx",
  csvContinueBtn: "Lanjutkan sebagai CSV",
  csvActiveSheetOnlyNotice:
    "File CSV hanya memuat satu lembar — hanya lembar aktif “{name}” yang akan diekspor.",
  csvKeepFormatMsg: "Tetap simpan dalam format CSV?",
  csvKeepFormatDetail:
    "CSV hanya menyimpan nilai dari satu lembar — rumus, pemformatan, dan lembar lainnya tidak disimpan ke file .csv.",
};
