/*
 * Holds the Italian texts of the sheets module, registered under "it" in index.ts and read through
 * sheetsText. The import brings in the type of the English table alone, against which the keys are
 * checked.
 */
import type { en } from "./en.ts";

/**
 * A missing key stops the compilation; a changed slot does not, so {provider}, {path}, {count} and
 * {name} must be kept exactly. closeUnsavedMsg puts the count after a colon, which spares the
 * sentence from agreeing with it: "Modifiche non salvate: 1" reads as well as 5. The user is
 * addressed informally, as in "fai clic" and "usa". errDiskChanged names the command of
 * menuSaveAs, so the two change together.
 */
export const it: typeof en = {
  filterSpreadsheets: "Fogli di calcolo",
  filterXlsx: "Cartelle di lavoro di Excel",
  filterXlsm: "Cartelle di lavoro di Excel con macro",
  errNotLoggedIn:
    "Accesso a Dunmo non eseguito: fai clic su “Accedi a Dunmo” qui sotto, accedi e riprova",
  errNoApiKey: "Nessuna chiave API configurata per {provider}",
  errNoModel: "Nessun nome di modello configurato",
  errImgAbsPath: "Il percorso dell'immagine deve essere assoluto.",
  errImgNotFound: "File immagine non trovato: {path}",
  errImgTooLarge20: "L'immagine supera i 20 MB e non può essere inserita.",
  errImgBadType: "Il file non è un'immagine PNG/JPEG/GIF.",
  errDiskChanged:
    "La cartella di lavoro è stata modificata sul disco dopo l'apertura — usa Salva con nome.",
  autosaveFoundBody:
    "Ci sono modifiche non salvate dell'ultima sessione. Ripristinare la versione salvata automaticamente? Salvando dopo il ripristino si sovrascrive il file originale.",
  menuFile: "File",
  menuOpenWorkbook: "Apri cartella di lavoro…",
  menuSaveAs: "Salva con nome…",
  menuExportPdf: "Esporta PDF…",
  menuClose: "Chiudi",
  menuQuit: "Esci",
  menuEdit: "Modifica",
  menuUndo: "Annulla",
  menuRedo: "Ripeti",
  closeUnsavedMsg: "Modifiche non salvate: {count}",
  closeUnsavedDetail: "Le modifiche andranno perse se chiudi senza salvare.",
  csvSaveAsNotice:
    "I file CSV non conservano la formattazione — salvando come .xlsx si conservano tutte le modifiche.",
  menuExportCsv: "Esporta CSV…",
  filterCsv: "CSV (delimitato da virgole)",
  csvFormulaLossMsg: "Questo foglio contiene formule che il formato CSV non può conservare.",
  csvFormulaLossDetail:
    "Il formato CSV conserva solo i valori — le formule sono sostituite dai risultati attuali e la formattazione va persa.",
  csvKeepXlsxBtn: "Salva come .xlsx",
  csvContinueBtn: "Continua come CSV",
  csvActiveSheetOnlyNotice:
    "I file CSV contengono un solo foglio — verrà esportato solo il foglio attivo “{name}”.",
  csvKeepFormatMsg: "Continuare a salvare in formato CSV?",
  csvKeepFormatDetail:
    "Il formato CSV conserva solo i valori di un foglio — formule, formattazione e altri fogli non vengono salvati nel file .csv.",
};
