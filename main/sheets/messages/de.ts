/*
 * Holds the German texts of the sheets module, which sheetsText looks up by key once index.ts has
 * registered them under "de". The English table is imported as a type alone, so it sets the keys
 * here without being loaded by this import.
 */
import type { en } from "./en.ts";

/**
 * The type makes a missing key a compile error, but it can't see inside the texts: {provider},
 * {path}, {count} and {name} must stay letter for letter, as they are the slots for passed values.
 * The closing quotation mark “ is not the one that ends a string, so it needs no escape.
 * errDiskChanged quotes the label of menuSaveAs without its ellipsis; change the two together.
 * "Änderung(en)" serves one change and many.
 */
export const de: typeof en = {
  filterSpreadsheets: "Tabellen",
  filterXlsx: "Excel-Arbeitsmappen",
  filterXlsm: "Excel-Arbeitsmappen mit Makros",
  errNotLoggedIn:
    "Nicht bei Dunmo angemeldet: Klicken Sie unten auf „Bei Dunmo anmelden“, melden Sie sich an und versuchen Sie es erneut",
  errNoApiKey: "Für {provider} ist kein API-Schlüssel eingerichtet",
  errNoModel: "Kein Modellname eingerichtet",
  errImgAbsPath: "Der Bildpfad muss absolut sein.",
  errImgNotFound: "Bilddatei nicht gefunden: {path}",
  errImgTooLarge20: "Das Bild ist größer als 20 MB und kann nicht eingefügt werden.",
  errImgBadType: "Die Datei ist kein PNG/JPEG/GIF-Bild.",
  errDiskChanged:
    "Die Arbeitsmappe wurde nach dem Öffnen auf dem Datenträger geändert — verwenden Sie stattdessen „Speichern unter“.",
  autosaveFoundBody:
    "Aus Ihrer letzten Sitzung gibt es nicht gespeicherte Änderungen. Die automatisch gespeicherte Version wiederherstellen? Beim Speichern wird danach die Originaldatei überschrieben.",
  menuFile: "Datei",
  menuOpenWorkbook: "Arbeitsmappe öffnen…",
  menuSaveAs: "Speichern unter…",
  menuExportPdf: "Als PDF exportieren…",
  menuClose: "Schließen",
  menuQuit: "Beenden",
  menuEdit: "Bearbeiten",
  menuUndo: "Rückgängig",
  menuRedo: "Wiederholen",
  closeUnsavedMsg: "{count} nicht gespeicherte Änderung(en)",
  closeUnsavedDetail: "Ihre Änderungen gehen verloren, wenn Sie ohne Speichern schließen.",
  csvSaveAsNotice:
    "CSV-Dateien können keine Formatierung speichern — als .xlsx bleiben alle Ihre Änderungen erhalten.",
  menuExportCsv: "Als CSV exportieren…",
  filterCsv: "CSV (durch Kommas getrennt)",
  csvFormulaLossMsg: "Dieses Blatt enthält Formeln, die CSV nicht speichern kann.",
  csvFormulaLossDetail:
    "CSV speichert nur Werte — Formeln werden durch ihre aktuellen Ergebnisse ersetzt, und die Formatierung geht verloren.",
  csvKeepXlsxBtn: "Als .xlsx speichern",
  csvContinueBtn: "Mit CSV fortfahren",
  csvActiveSheetOnlyNotice:
    "CSV-Dateien enthalten nur ein Blatt — nur das aktive Blatt „{name}“ wird exportiert.",
  csvKeepFormatMsg: "Weiter im CSV-Format speichern?",
  csvKeepFormatDetail:
    "CSV speichert nur die Werte eines einzigen Blatts — Formeln, Formatierung und weitere Blätter werden nicht in die .csv-Datei geschrieben.",
};
