/*
 * Gives the Indonesian version of the texts around slides: dialogs, warnings, names for objects on
 * a page and messages for failed page operations. The English table sets the keys, and the
 * type-only import lets the compiler compare the two without loading English at run time. Values
 * are plain strings, so whatever varies, such as a codec name or the cause of a failure, appears
 * as a name in braces. The sentence around such a name must read well for whatever value is put
 * there, which is why it mostly stands in brackets, in quotes or after a colon.
 */
import type { en } from "./en.ts";

/**
 * Texts that quote something with straight double quotes, such as errTplMissing, are written as
 * single-quoted literals; turning them into double-quoted ones would need escapes. With the name
 * "Biru", errTplMissing reads: Templat "Biru" tidak ada. Captions like "Muat Ulang Paksa"
 * capitalise their words, while full statements such as legacyPptTitle use sentence case.
 * untitledDeck and untitledDraft have equal texts but remain separate keys, because the English
 * type requires both and other languages may word them differently. The user is addressed as
 * "Anda".
 */
export const id: typeof en = {
  dlgInsertImage: "Sisipkan Gambar",
  filterImages: "Gambar",
  dlgInsertVideo: "Sisipkan Video",
  dlgInsertAudio: "Sisipkan Audio",
  filterVideo: "Video",
  filterAudio: "Audio",
  dlgInsert3d: "Sisipkan Model 3D",
  filter3d: "Model 3D",
  freezeTitle: "Halaman Tidak Merespons",
  freezeBody:
    "Halaman presentasi berhenti merespons. Anda dapat terus menunggu atau memuat ulang paksa (dipulihkan dari sesi saat ini; paling banyak perubahan 30 detik terakhir hilang). Diagnostik telah dicatat.",
  freezeWait: "Tunggu",
  freezeReload: "Muat Ulang Paksa",
  dlgPickExportDir: "Pilih Folder Ekspor",
  btnExport: "Ekspor",
  dlgExportPdf: "Ekspor sebagai PDF",
  untitledDeck: "Presentasi Tanpa Judul",
  untitledDraft: "Presentasi Tanpa Judul",
  closeUnsavedMsg: "Presentasi ini memiliki perubahan yang belum disimpan.",
  mediaUnsupportedTitle: "Video ini mungkin tidak dapat diputar di aplikasi",
  mediaNoAudioBody:
    "Kodek audio video ({codec}) tidak didukung pemutar bawaan, sehingga tidak bersuara di aplikasi. File disematkan apa adanya dan diputar normal di PowerPoint setelah diekspor.",
  mediaAviBody:
    "Format AVI tidak didukung pemutar bawaan, sehingga tidak dapat diputar di aplikasi. File disematkan apa adanya dan tetap dapat diputar di PowerPoint setelah diekspor.",
  legacyPptTitle: "Tidak dapat membuka .ppt lama",
  legacyPptBody:
    'Ini adalah file biner PowerPoint 97-2003 (.ppt). Hanya .pptx yang didukung. Buka di PowerPoint/WPS/Keynote, pilih "Simpan Sebagai .pptx", lalu coba lagi.',
  legacyPptOk: "OK",
  encryptedPptxTitle: "Tidak dapat membuka file yang dilindungi kata sandi",
  encryptedPptxBody:
    "File ini adalah dokumen Office terenkripsi. File berkata sandi belum didukung. Buka di PowerPoint, hapus kata sandinya (File → Info → Proteksi Presentasi), simpan, lalu coba lagi.",
  chartSimplifyTitle: "Mengedit akan menyederhanakan bagan ini",
  chartSimplifyBody:
    "Bagan ini berasal dari file eksternal. Mengeditnya akan membangun ulang bagan dengan model aplikasi ini; format rinci seperti format angka, garis tren, batang kesalahan, dan gaya per titik akan hilang. Setelah itu PowerPoint tidak dapat lagi mengedit datanya.",
  chartSimplifyOk: "Tetap edit",
  labelTextBox: "Kotak Teks",
  labelShape: "Bentuk",
  labelPicture: "Gambar",
  labelGroup: "Grup",
  labelTable: "Tabel",
  labelChart: "Bagan",
  labelObject: "Objek",
  schemeThemeDefault: "Bawaan Tema",
  schemeColorful: "Berwarna",
  schemeColorful2: "Berwarna 2",
  schemeMono: "Monokromatik {n}",
  errNoDeckAppend:
    'Tidak ada presentasi untuk ditambahi (sesi tidak ada). Buat halaman pertama dengan mode:"replace" atau tambahkan halaman dengan alat bawaan.',
  errAppendFailed: "Gagal menambahkan: {reason}",
  errPartialAppend: "Beberapa halaman gagal ditambahkan: {reason}",
  errMergeFailed:
    "Gagal menggabungkan slide (pptx satu halaman sumber tidak memiliki slide yang valid)",
  errNoDeckReplace:
    "Tidak ada presentasi yang terbuka (sesi tidak ada); halaman tidak dapat dibuat ulang.",
  errNoDeckInsert:
    "Tidak ada presentasi yang terbuka (sesi tidak ada); halaman tidak dapat disisipkan.",
  errIndexRange: "atIndex di luar rentang (0-{max})",
  errReplaceNeedsOne: "Mode replace_at memerlukan tepat satu halaman HTML",
  errInsertNeedsOne: "Mode insert_at memerlukan tepat satu halaman HTML",
  errReplaceFailed: "Gagal mengganti halaman (kesalahan saat memindahkan/menghapus halaman lama)",
  errInsertFailed: "Gagal menyisipkan halaman (kesalahan saat memindahkan halaman baru)",
  errUnknown: "kesalahan tidak diketahui",
  errTplNameInvalid: "Nama templat tidak valid",
  errTplMissing: 'Templat "{name}" tidak ada',
  errTplNoSkill: 'Templat "{name}" tidak memiliki Style Skill yang valid',
};
