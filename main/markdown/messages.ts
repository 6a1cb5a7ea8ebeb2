import { currentLanguage, makeTranslator } from "../common/translator.ts";

const keys = [
  "dlgSaveTitle",
  "filterMarkdown",
  "dlgPickImage",
  "filterImages",
  "untitledFile",
  "closeUnsavedMsg",
  "closeUnsavedDetail",
  "btnSave",
  "btnDontSave",
  "btnCancel",
] as const;
type MessageKey = (typeof keys)[number];

/** The texts of one language, in the order of the keys. */
function texts(...values: string[] & { length: typeof keys.length }): Record<MessageKey, string> {
  return Object.fromEntries(keys.map((key, i) => [key, values[i]])) as Record<MessageKey, string>;
}

// biome-ignore format: a language a line is easier to read and to compare
const markdownMessages = {
  en: texts("Save Markdown Document", "Markdown Documents", "Choose an Image", "Images", "Untitled", "This document has unsaved changes.", "Do you want to save them before closing?", "Save", "Don't Save", "Cancel"),
  vi: texts("Lưu tài liệu Markdown", "Tài liệu Markdown", "Chọn một ảnh", "Ảnh", "Không tên", "Tài liệu này có thay đổi chưa lưu.", "Bạn có muốn lưu lại trước khi đóng không?", "Lưu", "Không lưu", "Huỷ"),
  zh: texts("保存 Markdown 文档", "Markdown 文档", "选择图片", "图片", "未命名", "此文档有未保存的更改。", "是否在关闭前保存？", "保存", "不保存", "取消"),
  "zh-TW": texts("儲存 Markdown 文件", "Markdown 文件", "選擇圖片", "圖片", "未命名", "此文件有未儲存的變更。", "要在關閉前儲存嗎？", "儲存", "不儲存", "取消"),
  ja: texts("Markdown 文書を保存", "Markdown 文書", "画像を選択", "画像", "無題", "この文書には保存されていない変更があります。", "閉じる前に保存しますか？", "保存", "保存しない", "キャンセル"),
  ko: texts("Markdown 문서 저장", "Markdown 문서", "이미지 선택", "이미지", "제목 없음", "이 문서에 저장하지 않은 변경 내용이 있습니다.", "닫기 전에 저장하시겠습니까?", "저장", "저장 안 함", "취소"),
  fr: texts("Enregistrer le document Markdown", "Documents Markdown", "Choisir une image", "Images", "Sans titre", "Ce document contient des modifications non enregistrées.", "Voulez-vous les enregistrer avant de fermer ?", "Enregistrer", "Ne pas enregistrer", "Annuler"),
  de: texts("Markdown-Dokument speichern", "Markdown-Dokumente", "Bild auswählen", "Bilder", "Unbenannt", "Dieses Dokument enthält nicht gespeicherte Änderungen.", "Möchten Sie sie vor dem Schließen speichern?", "Speichern", "Nicht speichern", "Abbrechen"),
  es: texts("Guardar documento Markdown", "Documentos Markdown", "Elegir una imagen", "Imágenes", "Sin título", "Este documento tiene cambios sin guardar.", "¿Quiere guardarlos antes de cerrar?", "Guardar", "No guardar", "Cancelar"),
  th: texts("บันทึกเอกสาร Markdown", "เอกสาร Markdown", "เลือกรูปภาพ", "รูปภาพ", "ไม่มีชื่อ", "เอกสารนี้มีการเปลี่ยนแปลงที่ยังไม่ได้บันทึก", "ต้องการบันทึกก่อนปิดหรือไม่", "บันทึก", "ไม่บันทึก", "ยกเลิก"),
  id: texts("Simpan Dokumen Markdown", "Dokumen Markdown", "Pilih Gambar", "Gambar", "Tanpa Judul", "Dokumen ini memiliki perubahan yang belum disimpan.", "Simpan perubahan sebelum menutup?", "Simpan", "Jangan Simpan", "Batal"),
  ru: texts("Сохранить документ Markdown", "Документы Markdown", "Выберите изображение", "Изображения", "Без названия", "В документе есть несохранённые изменения.", "Сохранить их перед закрытием?", "Сохранить", "Не сохранять", "Отмена"),
  ar: texts("حفظ مستند Markdown", "مستندات Markdown", "اختر صورة", "الصور", "بدون عنوان", "يحتوي هذا المستند على تغييرات غير محفوظة.", "هل تريد حفظها قبل الإغلاق؟", "حفظ", "عدم الحفظ", "إلغاء"),
  pt: texts("Salvar documento Markdown", "Documentos Markdown", "Escolher uma imagem", "Imagens", "Sem título", "Este documento tem alterações não salvas.", "Deseja salvá-las antes de fechar?", "Salvar", "Não salvar", "Cancelar"),
  it: texts("Salva documento Markdown", "Documenti Markdown", "Scegli un'immagine", "Immagini", "Senza titolo", "Questo documento contiene modifiche non salvate.", "Vuoi salvarle prima di chiudere?", "Salva", "Non salvare", "Annulla"),
  pl: texts("Zapisz dokument Markdown", "Dokumenty Markdown", "Wybierz obraz", "Obrazy", "Bez nazwy", "Ten dokument ma niezapisane zmiany.", "Czy zapisać je przed zamknięciem?", "Zapisz", "Nie zapisuj", "Anuluj"),
  nl: texts("Markdown-document opslaan", "Markdown-documenten", "Kies een afbeelding", "Afbeeldingen", "Naamloos", "Dit document bevat niet-opgeslagen wijzigingen.", "Wilt u deze opslaan voordat u sluit?", "Opslaan", "Niet opslaan", "Annuleren"),
  ms: texts("Simpan Dokumen Markdown", "Dokumen Markdown", "Pilih Imej", "Imej", "Tanpa Tajuk", "Dokumen ini mempunyai perubahan yang belum disimpan.", "Adakah anda mahu menyimpannya sebelum menutup?", "Simpan", "Jangan Simpan", "Batal"),
  he: texts("שמירת מסמך Markdown", "מסמכי Markdown", "בחירת תמונה", "תמונות", "ללא שם", "במסמך זה יש שינויים שלא נשמרו.", "לשמור אותם לפני הסגירה?", "שמירה", "לא לשמור", "ביטול"),
  hi: texts("Markdown दस्तावेज़ सहेजें", "Markdown दस्तावेज़", "छवि चुनें", "छवियाँ", "शीर्षकहीन", "इस दस्तावेज़ में ऐसे बदलाव हैं जो सहेजे नहीं गए हैं।", "क्या आप बंद करने से पहले उन्हें सहेजना चाहते हैं?", "सहेजें", "न सहेजें", "रद्द करें"),
};

const translate = makeTranslator(markdownMessages);

/** A text in the language of the interface. */
export function markdownMessage(key: MessageKey): string {
  return translate(currentLanguage(), key);
}
