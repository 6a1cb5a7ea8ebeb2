/*
 * Supplies the PDF dialogs' titles, their file filter label and the warning about unsaved changes,
 * in twenty languages. A text is found by position: the key list fixes the order, and each
 * language row gives its texts in that same order, without naming the keys. Callers pass a key to
 * pdfMessage, as pdfFilters does here and confirmClose does for its warning.
 */
import { messagesInColumns } from "../../common/translator.ts";

/**
 * The order carries meaning. "dlgReplace" is the fifth key, so it takes the fifth text of a row,
 * in English "Choose a Replacement PDF". A key added, removed or moved here needs the same change
 * at the same place in all the rows; two swapped texts are both strings, so the types would not
 * notice. The const assertion keeps the exact names in the type, where a plain array would widen
 * them to string.
 */
const keys = [
  "dlgExportImages",
  "dlgInsert",
  "dlgSplit",
  "dlgMerge",
  "dlgReplace",
  "filterPdf",
  "closeUnsavedMsg",
] as const;

/** A text of this module in the language of the interface. */
// biome-ignore format: a language a line is easier to read and to compare
export const pdfMessage = messagesInColumns(keys, {
  en: ["Export Images to Folder", "Choose a PDF to Import", "Split PDF into Folder", "Choose PDFs to Merge", "Choose a Replacement PDF", "PDF Documents", "This PDF has unsaved changes."],
  vi: ["Xuất ảnh vào thư mục", "Chọn tệp PDF để nhập vào", "Tách tệp PDF vào thư mục", "Chọn các tệp PDF để gộp", "Chọn tệp PDF thay thế", "Tài liệu PDF", "Tệp PDF này có thay đổi chưa lưu."],
  zh: ["将图片导出到文件夹", "选择要导入的 PDF", "将 PDF 拆分到文件夹", "选择要合并的 PDF", "选择用于替换的 PDF", "PDF 文档", "此 PDF 有未保存的更改。"],
  "zh-TW": ["將圖片匯出至資料夾", "選擇要匯入的 PDF", "將 PDF 分割至資料夾", "選擇要合併的 PDF", "選擇用於取代的 PDF", "PDF 文件", "此 PDF 有未儲存的變更。"],
  ja: ["画像をフォルダーに書き出す", "取り込む PDF を選択", "PDF をフォルダーに分割", "結合する PDF を選択", "差し替える PDF を選択", "PDF 文書", "この PDF には保存されていない変更があります。"],
  ko: ["이미지를 폴더로 내보내기", "가져올 PDF 선택", "PDF를 폴더로 분할", "병합할 PDF 선택", "대체할 PDF 선택", "PDF 문서", "이 PDF에 저장하지 않은 변경 내용이 있습니다."],
  fr: ["Exporter les images vers un dossier", "Choisir un PDF à importer", "Scinder le PDF dans un dossier", "Choisir les PDF à fusionner", "Choisir un PDF de remplacement", "Documents PDF", "Ce PDF contient des modifications non enregistrées."],
  de: ["Bilder in einen Ordner exportieren", "PDF zum Einfügen auswählen", "PDF in einen Ordner aufteilen", "PDFs zum Zusammenführen auswählen", "Ersatz-PDF auswählen", "PDF-Dokumente", "Dieses PDF enthält ungespeicherte Änderungen."],
  es: ["Exportar imágenes a una carpeta", "Elegir un PDF para importar", "Dividir el PDF en una carpeta", "Elegir los PDF que se combinarán", "Elegir un PDF de reemplazo", "Documentos PDF", "Este PDF tiene cambios sin guardar."],
  th: ["ส่งออกรูปภาพไปยังโฟลเดอร์", "เลือก PDF ที่จะนำเข้า", "แยก PDF ลงในโฟลเดอร์", "เลือก PDF ที่จะรวม", "เลือก PDF ที่จะใช้แทน", "เอกสาร PDF", "PDF นี้มีการเปลี่ยนแปลงที่ยังไม่ได้บันทึก"],
  id: ["Ekspor Gambar ke Folder", "Pilih PDF untuk Diimpor", "Pisahkan PDF ke Folder", "Pilih PDF untuk Digabungkan", "Pilih PDF Pengganti", "Dokumen PDF", "PDF ini memiliki perubahan yang belum disimpan."],
  ru: ["Экспорт изображений в папку", "Выберите PDF для импорта", "Разделить PDF в папку", "Выберите PDF-файлы для объединения", "Выберите PDF для замены", "Документы PDF", "В этом PDF есть несохранённые изменения."],
  ar: ["تصدير الصور إلى مجلد", "اختر ملف PDF لاستيراده", "تقسيم ملف PDF إلى مجلد", "اختر ملفات PDF لدمجها", "اختر ملف PDF بديلًا", "مستندات PDF", "يحتوي ملف PDF هذا على تغييرات غير محفوظة."],
  pt: ["Exportar imagens para uma pasta", "Escolher um PDF para importar", "Dividir o PDF em uma pasta", "Escolher os PDFs para mesclar", "Escolher um PDF substituto", "Documentos PDF", "Este PDF tem alterações não salvas."],
  it: ["Esporta le immagini in una cartella", "Scegli un PDF da importare", "Dividi il PDF in una cartella", "Scegli i PDF da unire", "Scegli un PDF sostitutivo", "Documenti PDF", "Questo PDF contiene modifiche non salvate."],
  pl: ["Eksportuj obrazy do folderu", "Wybierz plik PDF do zaimportowania", "Podziel PDF do folderu", "Wybierz pliki PDF do scalenia", "Wybierz zastępczy plik PDF", "Dokumenty PDF", "Ten plik PDF zawiera niezapisane zmiany."],
  nl: ["Afbeeldingen naar een map exporteren", "Kies een pdf om te importeren", "Pdf splitsen naar een map", "Kies pdf's om samen te voegen", "Kies een vervangende pdf", "Pdf-documenten", "Deze pdf bevat niet-opgeslagen wijzigingen."],
  ms: ["Eksport Imej ke Folder", "Pilih PDF untuk Diimport", "Pisahkan PDF ke Folder", "Pilih PDF untuk Digabungkan", "Pilih PDF Gantian", "Dokumen PDF", "PDF ini mempunyai perubahan yang belum disimpan."],
  he: ["ייצוא תמונות לתיקייה", "בחירת PDF לייבוא", "פיצול PDF לתיקייה", "בחירת קובצי PDF למיזוג", "בחירת PDF חלופי", "מסמכי PDF", "בקובץ PDF זה יש שינויים שלא נשמרו."],
  hi: ["चित्रों को फ़ोल्डर में निर्यात करें", "आयात करने के लिए PDF चुनें", "PDF को फ़ोल्डर में विभाजित करें", "मिलाने के लिए PDF चुनें", "बदलने के लिए PDF चुनें", "PDF दस्तावेज़", "इस PDF में ऐसे बदलाव हैं जो सहेजे नहीं गए हैं।"],
});

/**
 * A function and not a constant, so the label is looked up at each call instead of being fixed
 * when the module loads. Each caller also gets an array of its own. The extension is written
 * without its dot.
 */
export const pdfFilters = () => [{ name: pdfMessage("filterPdf"), extensions: ["pdf"] }];
