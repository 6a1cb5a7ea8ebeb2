import type { en } from "./en.ts";

export const ms: typeof en = {
  filterSpreadsheets: "Hamparan",
  filterXlsx: "Buku Kerja Excel",
  filterXlsm: "Buku Kerja Excel Didayakan Makro",
  errNotLoggedIn:
    "Belum log masuk ke Dunmo: klik “Log masuk ke Dunmo” di bawah, log masuk, kemudian cuba lagi",
  errNoApiKey: "Tiada kunci API ditetapkan untuk {provider}",
  errNoModel: "Tiada nama model ditetapkan",
  errImgAbsPath: "Laluan imej mestilah mutlak.",
  errImgNotFound: "Fail imej tidak ditemui: {path}",
  errImgTooLarge20: "Imej melebihi 20MB dan tidak dapat disisipkan.",
  errImgBadType: "Fail ini bukan imej PNG/JPEG/GIF.",
  errDiskChanged: "Buku kerja telah berubah pada cakera selepas dibuka — gunakan Simpan Sebagai.",
  autosaveFoundBody:
    "Terdapat perubahan yang belum disimpan daripada sesi terakhir anda. Pulihkan versi yang disimpan secara automatik? Menyimpan selepas pemulihan akan menulis ganti fail asal.",
  menuFile: "Fail",
  menuOpenWorkbook: "Buka Buku Kerja…",
  menuSaveAs: "Simpan Sebagai…",
  menuExportPdf: "Eksport PDF…",
  menuClose: "Tutup",
  menuQuit: "Keluar",
  menuEdit: "Edit",
  menuUndo: "Buat Asal",
  menuRedo: "Buat Semula",
  closeUnsavedMsg: "{count} perubahan belum disimpan",
  closeUnsavedDetail: "Perubahan anda akan hilang jika anda menutup tanpa menyimpan.",
  csvSaveAsNotice:
    "Fail CSV tidak dapat mengekalkan pemformatan — menyimpan sebagai .xlsx mengekalkan semua perubahan anda.",
  menuExportCsv: "Eksport CSV…",
  filterCsv: "CSV (dipisahkan koma)",
  csvFormulaLossMsg: "Helaian ini mengandungi formula yang tidak dapat dikekalkan oleh CSV.",
  csvFormulaLossDetail:
    "CSV mengekalkan nilai sahaja — formula digantikan dengan hasil semasanya, dan pemformatan hilang.",
  csvKeepXlsxBtn: "Simpan sebagai .xlsx",
  csvContinueBtn: "Teruskan sebagai CSV",
  csvActiveSheetOnlyNotice:
    "Fail CSV memuatkan satu helaian sahaja — hanya helaian aktif “{name}” akan dieksport.",
  csvKeepFormatMsg: "Terus menyimpan dalam format CSV?",
  csvKeepFormatDetail:
    "CSV mengekalkan nilai satu helaian sahaja — formula, pemformatan dan helaian lain tidak disimpan ke dalam fail .csv.",
};
