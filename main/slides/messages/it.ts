/*
 * Contains the Italian texts of the slides host as a constant object with one string per key. Its
 * type comes from the English table, which makes that table the place where keys are added,
 * renamed or removed, with this one following. The messages about pages fall into groups by
 * operation: appending, rebuilding, and replacing or inserting at an index. Each group tells a
 * missing presentation apart from a failure during the work itself, so the user can see whether to
 * open or create a deck first or to look for another cause.
 */
import type { en } from "./en.ts";

/**
 * Elisions use the typographic ’ as in "nell’app", which is harmless in either kind of literal,
 * whereas a straight apostrophe would end the single-quoted strings that hold "Salva come .pptx"
 * or "{name}". The index errors keep replace_at, insert_at and atIndex in their exact spelling,
 * since these are names of modes and of a parameter, not words to translate. schemeMono carries a
 * number to tell variants apart: n = 3 gives "Monocromatico 3". That number is no quantity, so the
 * adjective needs no plural. Users are addressed as "tu" ("Puoi", "Aprilo").
 */
export const it: typeof en = {
  dlgInsertImage: "Inserisci immagine",
  filterImages: "Immagini",
  dlgInsertVideo: "Inserisci video",
  dlgInsertAudio: "Inserisci audio",
  filterVideo: "Video",
  filterAudio: "Audio",
  dlgInsert3d: "Inserisci modello 3D",
  filter3d: "Modelli 3D",
  freezeTitle: "La pagina non risponde",
  freezeBody:
    "La pagina della presentazione non risponde più. Puoi attendere o forzare il ricaricamento (ripristina la sessione corrente; si perdono al massimo gli ultimi 30 secondi di modifiche). La diagnostica è stata registrata.",
  freezeWait: "Attendi",
  freezeReload: "Forza ricaricamento",
  dlgPickExportDir: "Scegli la cartella di esportazione",
  btnExport: "Esporta",
  dlgExportPdf: "Esporta come PDF",
  untitledDeck: "Presentazione senza titolo",
  untitledDraft: "Presentazione senza titolo",
  closeUnsavedMsg: "Questa presentazione contiene modifiche non salvate.",
  mediaUnsupportedTitle: "Questo video potrebbe non essere riprodotto nell’app",
  mediaNoAudioBody:
    "Il codec audio del video ({codec}) non è supportato dal lettore integrato, quindi nell’app non avrà suono. Il file viene incorporato così com’è e funziona normalmente in PowerPoint dopo l’esportazione.",
  mediaAviBody:
    "Il formato AVI non è supportato dal lettore integrato e non può essere riprodotto nell’app. Il file viene incorporato così com’è e funziona in PowerPoint dopo l’esportazione.",
  legacyPptTitle: "Impossibile aprire il vecchio formato .ppt",
  legacyPptBody:
    'È un file binario di PowerPoint 97-2003 (.ppt). È supportato solo .pptx. Aprilo in PowerPoint/WPS/Keynote, scegli "Salva come .pptx" e riprova.',
  legacyPptOk: "OK",
  encryptedPptxTitle: "Impossibile aprire un file protetto da password",
  encryptedPptxBody:
    "Questo file è un documento Office crittografato. I file protetti da password non sono ancora supportati. Aprilo in PowerPoint, rimuovi la password (File → Informazioni → Proteggi presentazione), salva e riprova.",
  chartSimplifyTitle: "La modifica semplificherà questo grafico",
  chartSimplifyBody:
    "Questo grafico proviene da un file esterno. La modifica lo ricostruisce con il modello di questa app; andranno persi dettagli come formati numerici, linee di tendenza, barre di errore e stili dei singoli punti. In seguito PowerPoint non potrà più modificarne i dati.",
  chartSimplifyOk: "Modifica comunque",
  labelTextBox: "Casella di testo",
  labelShape: "Forma",
  labelPicture: "Immagine",
  labelGroup: "Gruppo",
  labelTable: "Tabella",
  labelChart: "Grafico",
  labelObject: "Oggetto",
  schemeThemeDefault: "Predefinito del tema",
  schemeColorful: "A colori",
  schemeColorful2: "A colori 2",
  schemeMono: "Monocromatico {n}",
  errNoDeckAppend:
    'Nessuna presentazione a cui aggiungere (sessione mancante). Genera la prima pagina con mode:"replace" o aggiungi pagine con gli strumenti integrati.',
  errAppendFailed: "Aggiunta non riuscita: {reason}",
  errPartialAppend: "Alcune pagine non sono state aggiunte: {reason}",
  errMergeFailed:
    "Impossibile unire la diapositiva (il pptx di una pagina non ha diapositive valide)",
  errNoDeckReplace:
    "Nessuna presentazione aperta (sessione mancante); impossibile rifare la pagina.",
  errNoDeckInsert:
    "Nessuna presentazione aperta (sessione mancante); impossibile inserire la pagina.",
  errIndexRange: "atIndex fuori intervallo (0-{max})",
  errReplaceNeedsOne: "La modalità replace_at richiede esattamente una pagina HTML",
  errInsertNeedsOne: "La modalità insert_at richiede esattamente una pagina HTML",
  errReplaceFailed:
    "Sostituzione della pagina non riuscita (errore nello spostare o eliminare la vecchia)",
  errInsertFailed: "Inserimento della pagina non riuscito (errore nello spostare la nuova)",
  errUnknown: "errore sconosciuto",
  errTplNameInvalid: "Nome del modello non valido",
  errTplMissing: 'Il modello "{name}" non esiste',
  errTplNoSkill: 'Il modello "{name}" non ha uno Style Skill valido',
};
