/*
 * Holds the texts that the hosts of documents have in common, for closing with unsaved work, for a
 * file that another program has changed, and for a recovered version. The keys stand once in a
 * list, and each language gives its texts as a bare row, so a text belongs to its key by position
 * alone. `messagesInColumns` joins the two into `documentText`, which callers ask by key, as in
 * `documentText("btnSave")`.
 */
import { messagesInColumns } from "../translator.ts";

/**
 * The order here is the order of every row below. "btnOverwrite" is the eighth key, so its texts
 * are the eighth of each row: "Overwrite" in English, "Ghi đè" in Vietnamese. A key that is added,
 * moved or removed needs the same step in all rows. Two texts that change places within a row are
 * both still strings, so the types cannot tell, and a button would carry the wrong word. `as
 * const` keeps the keys as literal types; as plain strings they could not be told from a misspelt
 * one.
 */
const keys = [
  "closeUnsavedMsg",
  "closeUnsavedDetail",
  "btnSave",
  "btnDontSave",
  "btnCancel",
  "extModifiedMsg",
  "extModifiedDetail",
  "btnOverwrite",
  "autosaveFoundTitle",
  "autosaveFoundBody",
  "autosaveRestore",
  "autosaveDiscard",
] as const;

/** A text that all hosts say alike, in the language of the interface. */
// biome-ignore format: a language a line is easier to read and to compare
export const documentText = messagesInColumns(keys, {
  en: ["This document has unsaved changes.", "Do you want to save them before closing?", "Save", "Don't Save", "Cancel", "The file has been modified by another program.", "Save anyway and overwrite the changes on disk?", "Overwrite", "Recovered version found", "There are unsaved changes from your last session. Restore the autosaved version?", "Restore", "Discard"],
  vi: ["Tài liệu này có thay đổi chưa lưu.", "Bạn có muốn lưu lại trước khi đóng không?", "Lưu", "Không lưu", "Huỷ", "Tệp đã bị một chương trình khác sửa.", "Vẫn lưu và ghi đè lên bản trên đĩa chứ?", "Ghi đè", "Tìm thấy bản khôi phục", "Phiên làm việc trước còn thay đổi chưa lưu. Khôi phục bản tự lưu chứ?", "Khôi phục", "Bỏ đi"],
  zh: ["此文档有未保存的更改。", "是否在关闭前保存？", "保存", "不保存", "取消", "文件已被其他程序修改。", "仍要保存并覆盖磁盘上的更改吗？", "覆盖", "发现可恢复的版本", "上次会话有未保存的更改。要恢复自动保存的版本吗？", "恢复", "放弃"],
  "zh-TW": ["此文件有未儲存的變更。", "要在關閉前儲存嗎？", "儲存", "不儲存", "取消", "檔案已被其他程式修改。", "仍要儲存並覆寫磁碟上的變更嗎？", "覆寫", "找到可復原的版本", "上次工作階段有未儲存的變更。要還原自動儲存的版本嗎？", "還原", "捨棄"],
  ja: ["この文書には保存されていない変更があります。", "閉じる前に保存しますか？", "保存", "保存しない", "キャンセル", "ファイルは別のプログラムによって変更されています。", "保存してディスク上の変更を上書きしますか？", "上書き", "復元できるバージョンが見つかりました", "前回のセッションに未保存の変更があります。自動保存されたバージョンを復元しますか？", "復元", "破棄"],
  ko: ["이 문서에 저장하지 않은 변경 내용이 있습니다.", "닫기 전에 저장하시겠습니까?", "저장", "저장 안 함", "취소", "다른 프로그램에서 파일을 수정했습니다.", "그래도 저장하여 디스크의 변경 내용을 덮어쓸까요?", "덮어쓰기", "복구된 버전을 찾았습니다", "지난 세션에 저장하지 않은 변경 내용이 있습니다. 자동 저장된 버전을 복원할까요?", "복원", "버리기"],
  fr: ["Ce document contient des modifications non enregistrées.", "Voulez-vous les enregistrer avant de fermer ?", "Enregistrer", "Ne pas enregistrer", "Annuler", "Le fichier a été modifié par un autre programme.", "Enregistrer quand même et écraser les modifications sur le disque ?", "Écraser", "Version récupérée trouvée", "Votre dernière session contient des modifications non enregistrées. Restaurer la version enregistrée automatiquement ?", "Restaurer", "Abandonner"],
  de: ["Dieses Dokument enthält nicht gespeicherte Änderungen.", "Möchten Sie sie vor dem Schließen speichern?", "Speichern", "Nicht speichern", "Abbrechen", "Die Datei wurde von einem anderen Programm geändert.", "Trotzdem speichern und die Änderungen auf dem Datenträger überschreiben?", "Überschreiben", "Wiederhergestellte Version gefunden", "Aus Ihrer letzten Sitzung gibt es nicht gespeicherte Änderungen. Die automatisch gespeicherte Version wiederherstellen?", "Wiederherstellen", "Verwerfen"],
  es: ["Este documento tiene cambios sin guardar.", "¿Quiere guardarlos antes de cerrar?", "Guardar", "No guardar", "Cancelar", "Otro programa ha modificado el archivo.", "¿Guardar de todos modos y sobrescribir los cambios del disco?", "Sobrescribir", "Se encontró una versión recuperada", "Hay cambios sin guardar de su última sesión. ¿Restaurar la versión guardada automáticamente?", "Restaurar", "Descartar"],
  th: ["เอกสารนี้มีการเปลี่ยนแปลงที่ยังไม่ได้บันทึก", "ต้องการบันทึกก่อนปิดหรือไม่", "บันทึก", "ไม่บันทึก", "ยกเลิก", "ไฟล์นี้ถูกแก้ไขโดยโปรแกรมอื่น", "ยังต้องการบันทึกและเขียนทับการเปลี่ยนแปลงบนดิสก์หรือไม่", "เขียนทับ", "พบเวอร์ชันที่กู้คืนได้", "มีการเปลี่ยนแปลงที่ยังไม่ได้บันทึกจากการใช้งานครั้งก่อน ต้องการกู้คืนเวอร์ชันที่บันทึกอัตโนมัติหรือไม่", "กู้คืน", "ละทิ้ง"],
  id: ["Dokumen ini memiliki perubahan yang belum disimpan.", "Simpan perubahan sebelum menutup?", "Simpan", "Jangan Simpan", "Batal", "File telah diubah oleh program lain.", "Tetap simpan dan timpa perubahan di disk?", "Timpa", "Versi pemulihan ditemukan", "Ada perubahan yang belum disimpan dari sesi terakhir Anda. Pulihkan versi yang disimpan otomatis?", "Pulihkan", "Buang"],
  ru: ["В документе есть несохранённые изменения.", "Сохранить их перед закрытием?", "Сохранить", "Не сохранять", "Отмена", "Файл изменён другой программой.", "Всё равно сохранить и перезаписать изменения на диске?", "Перезаписать", "Найдена восстановленная версия", "С прошлого сеанса остались несохранённые изменения. Восстановить автосохранённую версию?", "Восстановить", "Удалить"],
  ar: ["يحتوي هذا المستند على تغييرات غير محفوظة.", "هل تريد حفظها قبل الإغلاق؟", "حفظ", "عدم الحفظ", "إلغاء", "عدّل برنامج آخر هذا الملف.", "هل تريد الحفظ على أي حال والكتابة فوق التغييرات الموجودة على القرص؟", "الكتابة فوقه", "عُثر على نسخة مستردة", "توجد تغييرات غير محفوظة من جلستك الأخيرة. هل تريد استعادة النسخة المحفوظة تلقائيًا؟", "استعادة", "تجاهل"],
  pt: ["Este documento tem alterações não salvas.", "Deseja salvá-las antes de fechar?", "Salvar", "Não salvar", "Cancelar", "O arquivo foi modificado por outro programa.", "Salvar mesmo assim e substituir as alterações no disco?", "Substituir", "Versão recuperada encontrada", "Há alterações não salvas da sua última sessão. Restaurar a versão salva automaticamente?", "Restaurar", "Descartar"],
  it: ["Questo documento contiene modifiche non salvate.", "Vuoi salvarle prima di chiudere?", "Salva", "Non salvare", "Annulla", "Il file è stato modificato da un altro programma.", "Salvare comunque e sovrascrivere le modifiche sul disco?", "Sovrascrivi", "Trovata una versione recuperata", "Ci sono modifiche non salvate dell'ultima sessione. Ripristinare la versione salvata automaticamente?", "Ripristina", "Scarta"],
  pl: ["Ten dokument ma niezapisane zmiany.", "Czy zapisać je przed zamknięciem?", "Zapisz", "Nie zapisuj", "Anuluj", "Plik został zmieniony przez inny program.", "Zapisać mimo to i zastąpić zmiany na dysku?", "Zastąp", "Znaleziono odzyskaną wersję", "Z ostatniej sesji pozostały niezapisane zmiany. Przywrócić wersję zapisaną automatycznie?", "Przywróć", "Odrzuć"],
  nl: ["Dit document bevat niet-opgeslagen wijzigingen.", "Wilt u deze opslaan voordat u sluit?", "Opslaan", "Niet opslaan", "Annuleren", "Het bestand is door een ander programma gewijzigd.", "Toch opslaan en de wijzigingen op de schijf overschrijven?", "Overschrijven", "Herstelde versie gevonden", "Er zijn niet-opgeslagen wijzigingen uit uw vorige sessie. De automatisch opgeslagen versie herstellen?", "Herstellen", "Verwerpen"],
  ms: ["Dokumen ini mempunyai perubahan yang belum disimpan.", "Adakah anda mahu menyimpannya sebelum menutup?", "Simpan", "Jangan Simpan", "Batal", "Fail ini telah diubah oleh program lain.", "Simpan juga dan tulis ganti perubahan pada cakera?", "Tulis Ganti", "Versi dipulihkan ditemui", "Terdapat perubahan yang belum disimpan daripada sesi terakhir anda. Pulihkan versi yang disimpan secara automatik?", "Pulihkan", "Buang"],
  he: ["במסמך זה יש שינויים שלא נשמרו.", "לשמור אותם לפני הסגירה?", "שמירה", "לא לשמור", "ביטול", "הקובץ שונה על ידי תוכנית אחרת.", "לשמור בכל זאת ולדרוס את השינויים שבדיסק?", "דריסה", "נמצאה גרסה משוחזרת", "יש שינויים שלא נשמרו מההפעלה האחרונה. לשחזר את הגרסה שנשמרה אוטומטית?", "שחזור", "מחיקה"],
  hi: ["इस दस्तावेज़ में ऐसे बदलाव हैं जो सहेजे नहीं गए हैं।", "क्या आप बंद करने से पहले उन्हें सहेजना चाहते हैं?", "सहेजें", "न सहेजें", "रद्द करें", "फ़ाइल को किसी दूसरे प्रोग्राम ने बदल दिया है।", "फिर भी सहेजें और डिस्क पर मौजूद बदलावों को अधिलेखित करें?", "अधिलेखित करें", "पुनर्प्राप्त संस्करण मिला", "आपके पिछले सत्र के कुछ बदलाव सहेजे नहीं गए हैं। अपने आप सहेजा गया संस्करण पुनर्स्थापित करें?", "पुनर्स्थापित करें", "छोड़ें"],
});
