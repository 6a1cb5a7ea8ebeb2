/*
 * Holds the Spanish texts of the sheets module, registered under "es" in index.ts and read through
 * sheetsText. Nothing is computed here: the keys come from the English table, of which this import
 * takes the type alone.
 */
import type { en } from "./en.ts";

/**
 * A key that is missing or misspelled fails to compile, while a damaged slot does not: {provider},
 * {path}, {count} and {name} have to be kept as they are, in any position the sentence needs. The
 * user is addressed formally throughout, as in "haga clic" and "use". errDiskChanged names the
 * command of menuSaveAs, so both have to change together. "cambio(s)" covers one and several,
 * since the text has a single form for all counts.
 */
export const es: typeof en = {
  filterSpreadsheets: "Hojas de cálculo",
  filterXlsx: "Libros de Excel",
  filterXlsm: "Libros de Excel habilitados para macros",
  errNotLoggedIn:
    "No ha iniciado sesión en Dunmo: haga clic abajo en «Iniciar sesión en Dunmo», inicie sesión y vuelva a intentarlo",
  errNoApiKey: "No hay ninguna clave de API configurada para {provider}",
  errNoModel: "No hay ningún nombre de modelo configurado",
  errImgAbsPath: "La ruta de la imagen debe ser absoluta.",
  errImgNotFound: "No se encontró el archivo de imagen: {path}",
  errImgTooLarge20: "La imagen supera los 20 MB y no se puede insertar.",
  errImgBadType: "El archivo no es una imagen PNG/JPEG/GIF.",
  errDiskChanged: "El libro cambió en el disco después de abrirlo — use Guardar como.",
  autosaveFoundBody:
    "Hay cambios sin guardar de su última sesión. ¿Restaurar la versión guardada automáticamente? Al guardar después de restaurar se sobrescribe el archivo original.",
  menuFile: "Archivo",
  menuOpenWorkbook: "Abrir libro…",
  menuSaveAs: "Guardar como…",
  menuExportPdf: "Exportar a PDF…",
  menuClose: "Cerrar",
  menuQuit: "Salir",
  menuEdit: "Edición",
  menuUndo: "Deshacer",
  menuRedo: "Rehacer",
  closeUnsavedMsg: "{count} cambio(s) sin guardar",
  closeUnsavedDetail: "Los cambios se perderán si cierra sin guardar.",
  csvSaveAsNotice:
    "Los archivos CSV no conservan el formato — al guardar como .xlsx se conservan todos los cambios.",
  menuExportCsv: "Exportar a CSV…",
  filterCsv: "CSV (delimitado por comas)",
  csvFormulaLossMsg: "Esta hoja contiene fórmulas que CSV no puede conservar.",
  csvFormulaLossDetail:
    "CSV solo conserva valores — las fórmulas se sustituyen por sus resultados actuales y se pierde el formato.",
  csvKeepXlsxBtn: "Guardar como .xlsx",
  csvContinueBtn: "Continuar como CSV",
  csvActiveSheetOnlyNotice:
    "Los archivos CSV contienen una sola hoja — solo se exportará la hoja activa «{name}».",
  csvKeepFormatMsg: "¿Seguir guardando en formato CSV?",
  csvKeepFormatDetail:
    "CSV solo conserva los valores de una hoja — las fórmulas, el formato y las demás hojas no se guardan en el archivo .csv.",
};
