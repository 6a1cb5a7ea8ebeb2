import { messagesInColumns } from "../common/translator.ts";

// biome-ignore format: in rows like the texts
const keys = [
  "dlgAddAttachment", "filterSupported", "filterAll", "errUnsupportedExt", "errNotFile", "errTooLarge",
  "errImageTooLarge", "errUnreadable", "errFileTooLarge", "errParseFailed", "errImageNoText", "errNotImage",
] as const;

/** A text about attached files in the language of the main process. */
// biome-ignore format: a table
export const attachmentText = messagesInColumns(keys, {
  en: [
    "Add Attachments", "Supported Files", "All Files", ".{ext} files are not supported", "not a file",
    "exceeds the {mb}MB limit", "image exceeds the 5MB limit", "cannot be read", "File exceeds the size limit",
    "Failed to parse file", "Image attachments have no text; the image is sent along with the user message",
    "not a supported image type",
  ],
  vi: [
    "Thêm tệp đính kèm", "Các tệp đọc được", "Mọi tệp", "không hỗ trợ tệp .{ext}", "không phải là một tệp",
    "vượt quá giới hạn {mb}MB", "ảnh vượt quá giới hạn 5MB", "không đọc được", "Tệp vượt quá giới hạn dung lượng",
    "Không phân tích được tệp", "Ảnh đính kèm không có chữ; ảnh được gửi kèm theo tin nhắn của người dùng",
    "không phải kiểu ảnh được hỗ trợ",
  ],
  zh: [
    "添加附件", "支持的文件", "所有文件", "不支持 .{ext} 文件", "不是文件", "超过 {mb}MB 的限制", "图片超过 5MB 的限制", "无法读取", "文件超过大小限制", "无法解析文件",
    "图片附件没有文字；图片会随用户消息一起发送", "不是受支持的图片类型",
  ],
  "zh-TW": [
    "加入附件", "支援的檔案", "所有檔案", "不支援 .{ext} 檔案", "不是檔案", "超過 {mb}MB 的限制", "圖片超過 5MB 的限制", "無法讀取", "檔案超過大小限制", "無法剖析檔案",
    "圖片附件沒有文字；圖片會隨使用者訊息一起傳送", "不是支援的圖片類型",
  ],
  ja: [
    "添付ファイルを追加", "対応ファイル", "すべてのファイル", ".{ext} ファイルには対応していません", "ファイルではありません", "{mb}MB の上限を超えています",
    "画像が 5MB の上限を超えています", "読み取れません", "ファイルがサイズの上限を超えています", "ファイルを解析できませんでした",
    "画像の添付ファイルにテキストはありません。画像はユーザーのメッセージと一緒に送信されます", "対応していない画像形式です",
  ],
  ko: [
    "첨부 파일 추가", "지원되는 파일", "모든 파일", ".{ext} 파일은 지원되지 않습니다", "파일이 아닙니다", "{mb}MB 제한을 초과합니다", "이미지가 5MB 제한을 초과합니다",
    "읽을 수 없습니다", "파일이 크기 제한을 초과합니다", "파일을 분석하지 못했습니다", "이미지 첨부 파일에는 텍스트가 없으며 이미지는 사용자 메시지와 함께 전송됩니다",
    "지원되는 이미지 형식이 아닙니다",
  ],
  fr: [
    "Ajouter des pièces jointes", "Fichiers pris en charge", "Tous les fichiers",
    "les fichiers .{ext} ne sont pas pris en charge", "n’est pas un fichier", "dépasse la limite de {mb} Mo",
    "l’image dépasse la limite de 5 Mo", "illisible", "Le fichier dépasse la taille maximale",
    "Échec de l’analyse du fichier",
    "Les images jointes n’ont pas de texte ; l’image est envoyée avec le message de l’utilisateur",
    "type d’image non pris en charge",
  ],
  de: [
    "Anhänge hinzufügen", "Unterstützte Dateien", "Alle Dateien", ".{ext}-Dateien werden nicht unterstützt",
    "keine Datei", "überschreitet die Grenze von {mb} MB", "das Bild überschreitet die Grenze von 5 MB",
    "kann nicht gelesen werden", "Die Datei überschreitet die zulässige Größe",
    "Die Datei konnte nicht ausgewertet werden",
    "Bildanhänge haben keinen Text; das Bild wird mit der Nachricht gesendet", "kein unterstützter Bildtyp",
  ],
  es: [
    "Añadir adjuntos", "Archivos admitidos", "Todos los archivos", "no se admiten archivos .{ext}",
    "no es un archivo", "supera el límite de {mb} MB", "la imagen supera el límite de 5 MB", "no se puede leer",
    "El archivo supera el límite de tamaño", "No se pudo analizar el archivo",
    "Las imágenes adjuntas no tienen texto; la imagen se envía con el mensaje del usuario",
    "no es un tipo de imagen admitido",
  ],
  th: [
    "เพิ่มไฟล์แนบ", "ไฟล์ที่รองรับ", "ไฟล์ทั้งหมด", "ไม่รองรับไฟล์ .{ext}", "ไม่ใช่ไฟล์", "เกินขีดจำกัด {mb}MB",
    "รูปภาพเกินขีดจำกัด 5MB", "อ่านไม่ได้", "ไฟล์เกินขีดจำกัดขนาด", "แยกวิเคราะห์ไฟล์ไม่สำเร็จ",
    "รูปภาพที่แนบไม่มีข้อความ รูปภาพจะถูกส่งไปพร้อมข้อความของผู้ใช้", "ไม่ใช่ชนิดรูปภาพที่รองรับ",
  ],
  id: [
    "Tambah Lampiran", "File yang Didukung", "Semua File", "file .{ext} tidak didukung", "bukan file",
    "melebihi batas {mb}MB", "gambar melebihi batas 5MB", "tidak dapat dibaca", "File melebihi batas ukuran",
    "Gagal mengurai file", "Lampiran gambar tidak memiliki teks; gambar dikirim bersama pesan pengguna",
    "bukan jenis gambar yang didukung",
  ],
  ru: [
    "Добавить вложения", "Поддерживаемые файлы", "Все файлы", "файлы .{ext} не поддерживаются",
    "не является файлом", "превышает предел {mb} МБ", "изображение превышает предел 5 МБ", "не читается",
    "Файл превышает допустимый размер", "Не удалось разобрать файл",
    "Во вложенных изображениях нет текста; изображение отправляется вместе с сообщением",
    "неподдерживаемый тип изображения",
  ],
  ar: [
    "إضافة مرفقات", "الملفات المدعومة", "كل الملفات", "ملفات .{ext} غير مدعومة", "ليس ملفًا",
    "يتجاوز حد {mb} ميغابايت", "الصورة تتجاوز حد 5 ميغابايت", "تتعذر قراءته", "الملف يتجاوز حد الحجم",
    "تعذّر تحليل الملف", "الصور المرفقة لا تحتوي على نص؛ تُرسل الصورة مع رسالة المستخدم", "ليس نوع صورة مدعومًا",
  ],
  pt: [
    "Adicionar anexos", "Arquivos compatíveis", "Todos os arquivos", "arquivos .{ext} não são compatíveis",
    "não é um arquivo", "excede o limite de {mb} MB", "a imagem excede o limite de 5 MB", "não pode ser lido",
    "O arquivo excede o limite de tamanho", "Falha ao analisar o arquivo",
    "Imagens anexadas não têm texto; a imagem é enviada com a mensagem do usuário",
    "não é um tipo de imagem compatível",
  ],
  it: [
    "Aggiungi allegati", "File supportati", "Tutti i file", "i file .{ext} non sono supportati", "non è un file",
    "supera il limite di {mb} MB", "l’immagine supera il limite di 5 MB", "non è leggibile",
    "Il file supera il limite di dimensione", "Impossibile analizzare il file",
    "Le immagini allegate non hanno testo; l’immagine è inviata con il messaggio dell’utente",
    "tipo di immagine non supportato",
  ],
  pl: [
    "Dodaj załączniki", "Obsługiwane pliki", "Wszystkie pliki", "pliki .{ext} nie są obsługiwane",
    "to nie jest plik", "przekracza limit {mb} MB", "obraz przekracza limit 5 MB", "nie można odczytać",
    "Plik przekracza limit rozmiaru", "Nie udało się przeanalizować pliku",
    "Załączone obrazy nie mają tekstu; obraz jest wysyłany z wiadomością użytkownika", "nieobsługiwany typ obrazu",
  ],
  nl: [
    "Bijlagen toevoegen", "Ondersteunde bestanden", "Alle bestanden", ".{ext}-bestanden worden niet ondersteund",
    "is geen bestand", "overschrijdt de limiet van {mb} MB", "de afbeelding overschrijdt de limiet van 5 MB",
    "kan niet worden gelezen", "Het bestand overschrijdt de maximale grootte",
    "Het bestand kon niet worden verwerkt",
    "Afbeeldingsbijlagen hebben geen tekst; de afbeelding wordt met het bericht meegestuurd",
    "geen ondersteund afbeeldingstype",
  ],
  ms: [
    "Tambah Lampiran", "Fail yang Disokong", "Semua Fail", "fail .{ext} tidak disokong", "bukan fail",
    "melebihi had {mb}MB", "imej melebihi had 5MB", "tidak dapat dibaca", "Fail melebihi had saiz",
    "Gagal menghuraikan fail", "Lampiran imej tiada teks; imej dihantar bersama mesej pengguna",
    "bukan jenis imej yang disokong",
  ],
  he: [
    "הוספת קבצים מצורפים", "קבצים נתמכים", "כל הקבצים", "קובצי .{ext} אינם נתמכים", "אינו קובץ",
    "חורג מהמגבלה של {mb}MB", "התמונה חורגת מהמגבלה של 5MB", "לא ניתן לקריאה", "הקובץ חורג ממגבלת הגודל",
    "ניתוח הקובץ נכשל", "בתמונות מצורפות אין טקסט; התמונה נשלחת עם הודעת המשתמש", "סוג תמונה שאינו נתמך",
  ],
  hi: [
    "अनुलग्नक जोड़ें", "समर्थित फ़ाइलें", "सभी फ़ाइलें", ".{ext} फ़ाइलें समर्थित नहीं हैं", "फ़ाइल नहीं है",
    "{mb}MB की सीमा से अधिक है", "छवि 5MB की सीमा से अधिक है", "पढ़ी नहीं जा सकती", "फ़ाइल आकार की सीमा से अधिक है",
    "फ़ाइल का विश्लेषण नहीं हो सका",
    "छवि अनुलग्नकों में पाठ नहीं होता; छवि उपयोगकर्ता के संदेश के साथ भेजी जाती है", "समर्थित छवि प्रकार नहीं है",
  ],
});
