import { messagesInColumns } from "../../common/translator.ts";

// biome-ignore format: in rows like the texts
const keys = [
  "errNotLoggedIn", "errNoApiKey", "errNoModel",
] as const;

/** Why no model can be asked, in the language of the main process. */
// biome-ignore format: a table
export const aiText = messagesInColumns(keys, {
  en: [
    "Not signed in to Dunmo: click “Sign in to Dunmo” below, sign in, then retry",
    "No API key configured for {provider}", "No model name configured",
  ],
  vi: [
    "Chưa đăng nhập Dunmo: bấm \"Đăng nhập Dunmo\" bên dưới, đăng nhập rồi thử lại",
    "Chưa cấu hình khoá API cho {provider}", "Chưa cấu hình tên mô hình",
  ],
  zh: [
    "尚未登录 Dunmo：请点击下方的“登录 Dunmo”，登录后重试", "尚未为 {provider} 配置 API 密钥", "尚未配置模型名称",
  ],
  "zh-TW": [
    "尚未登入 Dunmo：請按下方的「登入 Dunmo」，登入後再試", "尚未設定 {provider} 的 API 金鑰", "尚未設定模型名稱",
  ],
  ja: [
    "Dunmo にサインインしていません。下の「Dunmo にサインイン」からサインインして再試行してください", "{provider} の API キーが設定されていません", "モデル名が設定されていません",
  ],
  ko: [
    "Dunmo에 로그인하지 않았습니다. 아래의 “Dunmo에 로그인”을 눌러 로그인한 뒤 다시 시도하세요", "{provider}의 API 키가 설정되지 않았습니다",
    "모델 이름이 설정되지 않았습니다",
  ],
  fr: [
    "Non connecté à Dunmo : cliquez sur « Se connecter à Dunmo » ci-dessous, connectez-vous, puis réessayez",
    "Aucune clé API configurée pour {provider}", "Aucun nom de modèle configuré",
  ],
  de: [
    "Nicht bei Dunmo angemeldet: unten auf „Bei Dunmo anmelden“ klicken, anmelden und erneut versuchen",
    "Für {provider} ist kein API-Schlüssel eingerichtet", "Es ist kein Modellname eingerichtet",
  ],
  es: [
    "No ha iniciado sesión en Dunmo: pulse «Iniciar sesión en Dunmo» abajo, inicie sesión y reintente",
    "No hay clave de API configurada para {provider}", "No hay nombre de modelo configurado",
  ],
  th: [
    "ยังไม่ได้ลงชื่อเข้าใช้ Dunmo: คลิก “ลงชื่อเข้าใช้ Dunmo” ด้านล่าง ลงชื่อเข้าใช้ แล้วลองอีกครั้ง",
    "ยังไม่ได้ตั้งค่าคีย์ API สำหรับ {provider}", "ยังไม่ได้ตั้งชื่อโมเดล",
  ],
  id: [
    "Belum masuk ke Dunmo: klik “Masuk ke Dunmo” di bawah, masuk, lalu coba lagi",
    "Kunci API untuk {provider} belum diatur", "Nama model belum diatur",
  ],
  ru: [
    "Вход в Dunmo не выполнен: нажмите «Войти в Dunmo» ниже, войдите и повторите",
    "Для {provider} не задан ключ API", "Не задано имя модели",
  ],
  ar: [
    "لم تسجّل الدخول إلى Dunmo: انقر «تسجيل الدخول إلى Dunmo» أدناه ثم أعد المحاولة",
    "لم يُضبط مفتاح API لـ {provider}", "لم يُضبط اسم النموذج",
  ],
  pt: [
    "Sem sessão no Dunmo: clique em “Entrar no Dunmo” abaixo, entre e tente de novo",
    "Nenhuma chave de API configurada para {provider}", "Nenhum nome de modelo configurado",
  ],
  it: [
    "Accesso a Dunmo non eseguito: fai clic su “Accedi a Dunmo” qui sotto, accedi e riprova",
    "Nessuna chiave API configurata per {provider}", "Nessun nome di modello configurato",
  ],
  pl: [
    "Nie zalogowano do Dunmo: kliknij „Zaloguj się do Dunmo” poniżej, zaloguj się i ponów próbę",
    "Nie skonfigurowano klucza API dla {provider}", "Nie skonfigurowano nazwy modelu",
  ],
  nl: [
    "Niet aangemeld bij Dunmo: klik hieronder op ‘Aanmelden bij Dunmo’, meld u aan en probeer het opnieuw",
    "Geen API-sleutel ingesteld voor {provider}", "Geen modelnaam ingesteld",
  ],
  ms: [
    "Belum log masuk ke Dunmo: klik “Log masuk ke Dunmo” di bawah, log masuk, kemudian cuba lagi",
    "Tiada kunci API ditetapkan untuk {provider}", "Tiada nama model ditetapkan",
  ],
  he: [
    "לא בוצעה כניסה ל-Dunmo: יש ללחוץ על ״כניסה ל-Dunmo״ למטה, להיכנס ולנסות שוב",
    "לא הוגדר מפתח API עבור {provider}", "לא הוגדר שם מודל",
  ],
  hi: [
    "Dunmo में साइन इन नहीं है: नीचे “Dunmo में साइन इन करें” दबाएँ, साइन इन करें, फिर कोशिश करें",
    "{provider} के लिए कोई API कुंजी सेट नहीं है", "कोई मॉडल नाम सेट नहीं है",
  ],
});
