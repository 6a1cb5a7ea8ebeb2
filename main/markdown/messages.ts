/*
 * Holds the few texts that the Markdown module shows by itself, such as dialog titles, file
 * filters and the name of an unnamed document. The names in `keys` and the rows of the table are
 * tied by position alone, and `messagesInColumns` joins them into one lookup.
 */
import { messagesInColumns } from "../common/translator.ts";

/**
 * The order here is the order of the columns in every row below: the third name, "dlgPickImage",
 * goes with "Choose an Image" in English. Adding, removing or moving a name means doing the same
 * in all rows, or texts end up under the wrong names. `as const` keeps the exact names and their
 * order in the type, rather than a plain list of strings.
 */
const keys = [
  "dlgSaveTitle",
  "filterMarkdown",
  "dlgPickImage",
  "filterImages",
  "untitledFile",
] as const;

/** A text of this module in the language of the interface. */
// biome-ignore format: a language a line is easier to read and to compare
export const markdownMessage = messagesInColumns(keys, {
  en: ["Save Markdown Document", "Markdown Documents", "Choose an Image", "Images", "Untitled"],
  vi: ["Lưu tài liệu Markdown", "Tài liệu Markdown", "Chọn một ảnh", "Ảnh", "Không tên"],
  zh: ["保存 Markdown 文档", "Markdown 文档", "选择图片", "图片", "未命名"],
  "zh-TW": ["儲存 Markdown 文件", "Markdown 文件", "選擇圖片", "圖片", "未命名"],
  ja: ["Markdown 文書を保存", "Markdown 文書", "画像を選択", "画像", "無題"],
  ko: ["Markdown 문서 저장", "Markdown 문서", "이미지 선택", "이미지", "제목 없음"],
  fr: ["Enregistrer le document Markdown", "Documents Markdown", "Choisir une image", "Images", "Sans titre"],
  de: ["Markdown-Dokument speichern", "Markdown-Dokumente", "Bild auswählen", "Bilder", "Unbenannt"],
  es: ["Guardar documento Markdown", "Documentos Markdown", "Elegir una imagen", "Imágenes", "Sin título"],
  th: ["บันทึกเอกสาร Markdown", "เอกสาร Markdown", "เลือกรูปภาพ", "รูปภาพ", "ไม่มีชื่อ"],
  id: ["Simpan Dokumen Markdown", "Dokumen Markdown", "Pilih Gambar", "Gambar", "Tanpa Judul"],
  ru: ["Сохранить документ Markdown", "Документы Markdown", "Выберите изображение", "Изображения", "Без названия"],
  ar: ["حفظ مستند Markdown", "مستندات Markdown", "اختر صورة", "الصور", "بدون عنوان"],
  pt: ["Salvar documento Markdown", "Documentos Markdown", "Escolher uma imagem", "Imagens", "Sem título"],
  it: ["Salva documento Markdown", "Documenti Markdown", "Scegli un'immagine", "Immagini", "Senza titolo"],
  pl: ["Zapisz dokument Markdown", "Dokumenty Markdown", "Wybierz obraz", "Obrazy", "Bez nazwy"],
  nl: ["Markdown-document opslaan", "Markdown-documenten", "Kies een afbeelding", "Afbeeldingen", "Naamloos"],
  ms: ["Simpan Dokumen Markdown", "Dokumen Markdown", "Pilih Imej", "Imej", "Tanpa Tajuk"],
  he: ["שמירת מסמך Markdown", "מסמכי Markdown", "בחירת תמונה", "תמונות", "ללא שם"],
  hi: ["Markdown दस्तावेज़ सहेजें", "Markdown दस्तावेज़", "छवि चुनें", "छवियाँ", "शीर्षकहीन"],
});
