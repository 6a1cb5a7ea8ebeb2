import type { en } from "./en.ts";

export const ru: typeof en = {
  filterSpreadsheets: "Электронные таблицы",
  filterXlsx: "Книги Excel",
  filterXlsm: "Книги Excel с поддержкой макросов",
  errNotLoggedIn:
    "Вход в Dunmo не выполнен: нажмите «Войти в Dunmo» ниже, войдите и повторите попытку",
  errNoApiKey: "Для {provider} не задан ключ API",
  errNoModel: "Не задано имя модели",
  errImgAbsPath: "Путь к изображению должен быть абсолютным.",
  errImgNotFound: "Файл изображения не найден: {path}",
  errImgTooLarge20: "Изображение больше 20 МБ, вставить его нельзя.",
  errImgBadType: "Файл не является изображением PNG/JPEG/GIF.",
  errDiskChanged: "После открытия книга была изменена на диске — используйте «Сохранить как».",
  autosaveFoundBody:
    "С прошлого сеанса остались несохранённые изменения. Восстановить автосохранённую версию? Сохранение после восстановления перезапишет исходный файл.",
  menuFile: "Файл",
  menuOpenWorkbook: "Открыть книгу…",
  menuSaveAs: "Сохранить как…",
  menuExportPdf: "Экспорт в PDF…",
  menuClose: "Закрыть",
  menuQuit: "Выйти",
  menuEdit: "Правка",
  menuUndo: "Отменить",
  menuRedo: "Повторить",
  closeUnsavedMsg: "Несохранённых изменений: {count}",
  closeUnsavedDetail: "Если закрыть без сохранения, изменения будут потеряны.",
  csvSaveAsNotice:
    "Файлы CSV не хранят форматирование — в формате .xlsx сохранятся все ваши изменения.",
  menuExportCsv: "Экспорт в CSV…",
  filterCsv: "CSV (разделители — запятые)",
  csvFormulaLossMsg: "На этом листе есть формулы, которые нельзя сохранить в CSV.",
  csvFormulaLossDetail:
    "CSV хранит только значения — формулы заменяются текущими результатами, а форматирование теряется.",
  csvKeepXlsxBtn: "Сохранить как .xlsx",
  csvContinueBtn: "Продолжить в CSV",
  csvActiveSheetOnlyNotice:
    "Файл CSV содержит только один лист — будет экспортирован лишь активный лист «{name}».",
  csvKeepFormatMsg: "Продолжить сохранение в формате CSV?",
  csvKeepFormatDetail:
    "CSV хранит только значения одного листа — формулы, форматирование и остальные листы в файл .csv не записываются.",
};
