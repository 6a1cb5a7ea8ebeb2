/*
 * Holds the dialog texts of the DOCX host in each language it supports, and the file filter for
 * Word documents built from them. Texts carry no keys of their own: they are matched to the key
 * list by position, so the fourth text of a language is its legacyDocBody and the last its
 * dlgExportPdf. A key that is added, removed or moved therefore needs the same change at the same
 * place in every language. Count texts, not source lines, when doing so, for the lines are broken
 * differently from one language to the next. Callers ask docsText for a key when they are about to
 * show a dialog.
 */
import type { FileFilter } from "../../../platform/index.ts";
import { messagesInColumns } from "../../common/translator.ts";

// biome-ignore format: in rows like the texts
const keys = [
  "dlgOpenDoc", "filterWord", "legacyDocTitle", "legacyDocBody", "dlgSaveAs", "closeNoReplyMsg",
  "closeNoReplyDetail", "btnCloseAnyway", "dlgInsertImage", "filterImages", "dlgExportPdf",
] as const;

/** A text of the DOCX host in the language of the interface. */
// biome-ignore format: a table
export const docsText = messagesInColumns(keys, {
  en: [
    "Open Document", "Word Documents", "Cannot open legacy .doc",
    "This is a Word 97-2003 (.doc) binary file. Only .docx is supported. Open it in Word/WPS/Pages and \"Save As .docx\", then try again.",
    "Save As", "The document is not responding and may have unsaved changes.",
    "Close anyway? Unsaved changes will be lost.", "Close Anyway", "Insert Image", "Images", "Export as PDF",
  ],
  vi: [
    "Mở tài liệu", "Tài liệu Word", "Không mở được tệp .doc đời cũ",
    "Đây là tệp nhị phân Word 97-2003 (.doc). Chỉ hỗ trợ .docx. Mở nó bằng Word/WPS/Pages rồi \"Lưu thành .docx\", sau đó thử lại.",
    "Lưu thành", "Tài liệu không phản hồi và có thể còn thay đổi chưa lưu.",
    "Vẫn đóng chứ? Những thay đổi chưa lưu sẽ mất.", "Vẫn đóng", "Chèn ảnh", "Ảnh", "Xuất ra PDF",
  ],
  zh: [
    "打开文档", "Word 文档", "无法打开旧版 .doc", "这是 Word 97-2003 (.doc) 二进制文件。仅支持 .docx。请用 Word/WPS/Pages 打开并另存为 .docx，然后重试。",
    "另存为", "文档没有响应，可能有未保存的更改。", "仍要关闭吗？未保存的更改将丢失。", "仍然关闭", "插入图片", "图片", "导出为 PDF",
  ],
  "zh-TW": [
    "開啟文件", "Word 文件", "無法開啟舊版 .doc",
    "這是 Word 97-2003 (.doc) 二進位檔案。僅支援 .docx。請用 Word/WPS/Pages 開啟並另存為 .docx，然後再試一次。", "另存新檔", "文件沒有回應，可能有未儲存的變更。",
    "仍要關閉嗎？未儲存的變更將會遺失。", "仍要關閉", "插入圖片", "圖片", "匯出為 PDF",
  ],
  ja: [
    "文書を開く", "Word 文書", "旧形式の .doc は開けません",
    "これは Word 97-2003 (.doc) のバイナリファイルです。対応しているのは .docx のみです。Word/WPS/Pages で開いて .docx として保存し、もう一度お試しください。",
    "名前を付けて保存", "文書が応答していません。未保存の変更がある可能性があります。", "それでも閉じますか？未保存の変更は失われます。", "それでも閉じる", "画像を挿入", "画像",
    "PDF として書き出す",
  ],
  ko: [
    "문서 열기", "Word 문서", "이전 형식의 .doc를 열 수 없습니다",
    "Word 97-2003(.doc) 이진 파일입니다. .docx만 지원합니다. Word/WPS/Pages에서 열어 .docx로 저장한 뒤 다시 시도하세요.", "다른 이름으로 저장",
    "문서가 응답하지 않으며 저장하지 않은 변경 내용이 있을 수 있습니다.", "그래도 닫을까요? 저장하지 않은 변경 내용은 사라집니다.", "그래도 닫기", "그림 삽입", "이미지",
    "PDF로 내보내기",
  ],
  fr: [
    "Ouvrir un document", "Documents Word", "Impossible d’ouvrir l’ancien format .doc",
    "Il s’agit d’un fichier binaire Word 97-2003 (.doc). Seul le format .docx est pris en charge. Ouvrez-le dans Word/WPS/Pages, enregistrez-le en .docx, puis réessayez.",
    "Enregistrer sous", "Le document ne répond pas et contient peut-être des modifications non enregistrées.",
    "Fermer quand même ? Les modifications non enregistrées seront perdues.", "Fermer quand même",
    "Insérer une image", "Images", "Exporter en PDF",
  ],
  de: [
    "Dokument öffnen", "Word-Dokumente", "Das alte Format .doc lässt sich nicht öffnen",
    "Dies ist eine Binärdatei von Word 97-2003 (.doc). Unterstützt wird nur .docx. Öffnen Sie sie in Word/WPS/Pages, speichern Sie sie als .docx und versuchen Sie es erneut.",
    "Speichern unter", "Das Dokument reagiert nicht und enthält möglicherweise nicht gespeicherte Änderungen.",
    "Trotzdem schließen? Nicht gespeicherte Änderungen gehen verloren.", "Trotzdem schließen", "Bild einfügen",
    "Bilder", "Als PDF exportieren",
  ],
  es: [
    "Abrir documento", "Documentos de Word", "No se puede abrir el antiguo formato .doc",
    "Es un archivo binario de Word 97-2003 (.doc). Solo se admite .docx. Ábralo en Word/WPS/Pages, guárdelo como .docx y vuelva a intentarlo.",
    "Guardar como", "El documento no responde y puede tener cambios sin guardar.",
    "¿Cerrar de todos modos? Se perderán los cambios sin guardar.", "Cerrar de todos modos", "Insertar imagen",
    "Imágenes", "Exportar como PDF",
  ],
  th: [
    "เปิดเอกสาร", "เอกสาร Word", "เปิดไฟล์ .doc รุ่นเก่าไม่ได้",
    "นี่คือไฟล์ไบนารีของ Word 97-2003 (.doc) รองรับเฉพาะ .docx โปรดเปิดใน Word/WPS/Pages แล้วบันทึกเป็น .docx จากนั้นลองอีกครั้ง",
    "บันทึกเป็น", "เอกสารไม่ตอบสนองและอาจมีการเปลี่ยนแปลงที่ยังไม่ได้บันทึก",
    "ยังต้องการปิดหรือไม่ การเปลี่ยนแปลงที่ยังไม่ได้บันทึกจะสูญหาย", "ปิดต่อไป", "แทรกรูปภาพ", "รูปภาพ",
    "ส่งออกเป็น PDF",
  ],
  id: [
    "Buka Dokumen", "Dokumen Word", "Tidak dapat membuka .doc lama",
    "Ini file biner Word 97-2003 (.doc). Hanya .docx yang didukung. Buka di Word/WPS/Pages, simpan sebagai .docx, lalu coba lagi.",
    "Simpan Sebagai", "Dokumen tidak merespons dan mungkin memiliki perubahan yang belum disimpan.",
    "Tetap tutup? Perubahan yang belum disimpan akan hilang.", "Tetap Tutup", "Sisipkan Gambar", "Gambar",
    "Ekspor sebagai PDF",
  ],
  ru: [
    "Открыть документ", "Документы Word", "Не удаётся открыть старый формат .doc",
    "Это двоичный файл Word 97-2003 (.doc). Поддерживается только .docx. Откройте его в Word/WPS/Pages, сохраните как .docx и повторите попытку.",
    "Сохранить как", "Документ не отвечает; в нём могут быть несохранённые изменения.",
    "Всё равно закрыть? Несохранённые изменения будут потеряны.", "Всё равно закрыть", "Вставить изображение",
    "Изображения", "Экспорт в PDF",
  ],
  ar: [
    "فتح مستند", "مستندات Word", "تعذّر فتح ملف .doc القديم",
    "هذا ملف ثنائي من Word 97-2003 (.doc). التنسيق المدعوم هو .docx فقط. افتحه في Word/WPS/Pages واحفظه بتنسيق .docx ثم أعد المحاولة.",
    "حفظ باسم", "المستند لا يستجيب وقد يحتوي على تغييرات غير محفوظة.",
    "هل تريد الإغلاق على أي حال؟ ستفقد التغييرات غير المحفوظة.", "إغلاق على أي حال", "إدراج صورة", "الصور",
    "تصدير بتنسيق PDF",
  ],
  pt: [
    "Abrir documento", "Documentos do Word", "Não é possível abrir o antigo formato .doc",
    "Este é um arquivo binário do Word 97-2003 (.doc). Só há suporte para .docx. Abra-o no Word/WPS/Pages, salve como .docx e tente de novo.",
    "Salvar como", "O documento não responde e pode ter alterações não salvas.",
    "Fechar mesmo assim? As alterações não salvas serão perdidas.", "Fechar mesmo assim", "Inserir imagem",
    "Imagens", "Exportar como PDF",
  ],
  it: [
    "Apri documento", "Documenti Word", "Impossibile aprire il vecchio formato .doc",
    "È un file binario di Word 97-2003 (.doc). È supportato solo .docx. Aprilo in Word/WPS/Pages, salvalo come .docx e riprova.",
    "Salva con nome", "Il documento non risponde e potrebbe contenere modifiche non salvate.",
    "Chiudere comunque? Le modifiche non salvate andranno perse.", "Chiudi comunque", "Inserisci immagine",
    "Immagini", "Esporta come PDF",
  ],
  pl: [
    "Otwórz dokument", "Dokumenty programu Word", "Nie można otworzyć starego formatu .doc",
    "To plik binarny programu Word 97-2003 (.doc). Obsługiwany jest tylko format .docx. Otwórz go w programie Word/WPS/Pages, zapisz jako .docx i spróbuj ponownie.",
    "Zapisz jako", "Dokument nie odpowiada i może zawierać niezapisane zmiany.",
    "Zamknąć mimo to? Niezapisane zmiany zostaną utracone.", "Zamknij mimo to", "Wstaw obraz", "Obrazy",
    "Eksportuj jako PDF",
  ],
  nl: [
    "Document openen", "Word-documenten", "Het oude formaat .doc kan niet worden geopend",
    "Dit is een binair bestand van Word 97-2003 (.doc). Alleen .docx wordt ondersteund. Open het in Word/WPS/Pages, sla het op als .docx en probeer het opnieuw.",
    "Opslaan als", "Het document reageert niet en bevat mogelijk niet-opgeslagen wijzigingen.",
    "Toch sluiten? Niet-opgeslagen wijzigingen gaan verloren.", "Toch sluiten", "Afbeelding invoegen",
    "Afbeeldingen", "Exporteren als PDF",
  ],
  ms: [
    "Buka Dokumen", "Dokumen Word", "Tidak dapat membuka .doc lama",
    "Ini fail perduaan Word 97-2003 (.doc). Hanya .docx disokong. Buka dalam Word/WPS/Pages, simpan sebagai .docx, kemudian cuba lagi.",
    "Simpan Sebagai", "Dokumen tidak bertindak balas dan mungkin mempunyai perubahan yang belum disimpan.",
    "Tutup juga? Perubahan yang belum disimpan akan hilang.", "Tutup Juga", "Sisip Imej", "Imej",
    "Eksport sebagai PDF",
  ],
  he: [
    "פתיחת מסמך", "מסמכי Word", "לא ניתן לפתוח קובץ .doc ישן",
    "זהו קובץ בינארי של Word 97-2003 (.doc). רק .docx נתמך. יש לפתוח אותו ב-Word/WPS/Pages, לשמור כ-.docx ולנסות שוב.",
    "שמירה בשם", "המסמך אינו מגיב וייתכן שיש בו שינויים שלא נשמרו.", "לסגור בכל זאת? שינויים שלא נשמרו יאבדו.",
    "לסגור בכל זאת", "הוספת תמונה", "תמונות", "ייצוא כ-PDF",
  ],
  hi: [
    "दस्तावेज़ खोलें", "Word दस्तावेज़", "पुरानी .doc फ़ाइल नहीं खुल सकती",
    "यह Word 97-2003 (.doc) की बाइनरी फ़ाइल है। केवल .docx समर्थित है। इसे Word/WPS/Pages में खोलकर .docx के रूप में सहेजें, फिर दोबारा कोशिश करें।",
    "इस रूप में सहेजें", "दस्तावेज़ जवाब नहीं दे रहा है और इसमें बिना सहेजे बदलाव हो सकते हैं।",
    "फिर भी बंद करें? बिना सहेजे बदलाव खो जाएँगे।", "फिर भी बंद करें", "छवि डालें", "छवियाँ",
    "PDF के रूप में निर्यात करें",
  ],
});

/**
 * A function and not a constant, so that the label is looked up for each dialog instead of being
 * fixed when the module loads.
 */
export function wordFilter(): FileFilter {
  // Only the label varies with the language. Extensions are written without the dot, as in the
  // image filter. The filter merely narrows the dialog: openDocxForView tests the path for .docx
  // itself, and looks into the bytes to find an old binary document that bears this extension.
  return { name: docsText("filterWord"), extensions: ["docx"] };
}
