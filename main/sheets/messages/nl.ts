import type { en } from "./en.ts";

export const nl: typeof en = {
  filterSpreadsheets: "Spreadsheets",
  filterXlsx: "Excel-werkmappen",
  filterXlsm: "Excel-werkmappen met macro's",
  errNotLoggedIn:
    "Niet aangemeld bij Dunmo: klik hieronder op ‘Aanmelden bij Dunmo’, meld u aan en probeer het opnieuw",
  errNoApiKey: "Geen API-sleutel ingesteld voor {provider}",
  errNoModel: "Geen modelnaam ingesteld",
  errImgAbsPath: "Het pad van de afbeelding moet absoluut zijn.",
  errImgNotFound: "Afbeeldingsbestand niet gevonden: {path}",
  errImgTooLarge20: "De afbeelding is groter dan 20 MB en kan niet worden ingevoegd.",
  errImgBadType: "Het bestand is geen PNG/JPEG/GIF-afbeelding.",
  errDiskChanged: "De werkmap is na het openen op de schijf gewijzigd — gebruik Opslaan als.",
  autosaveFoundBody:
    "Er zijn niet-opgeslagen wijzigingen uit uw vorige sessie. De automatisch opgeslagen versie herstellen? Opslaan na het herstellen overschrijft het oorspronkelijke bestand.",
  menuFile: "Bestand",
  menuOpenWorkbook: "Werkmap openen…",
  menuSaveAs: "Opslaan als…",
  menuExportPdf: "PDF exporteren…",
  menuClose: "Sluiten",
  menuQuit: "Afsluiten",
  menuEdit: "Bewerken",
  menuUndo: "Ongedaan maken",
  menuRedo: "Opnieuw",
  closeUnsavedMsg: "{count} niet-opgeslagen wijziging(en)",
  closeUnsavedDetail: "Uw wijzigingen gaan verloren als u sluit zonder op te slaan.",
  csvSaveAsNotice:
    "CSV-bestanden bewaren geen opmaak — opslaan als .xlsx bewaart al uw wijzigingen.",
  menuExportCsv: "CSV exporteren…",
  filterCsv: "CSV (door komma's gescheiden)",
  csvFormulaLossMsg: "Dit blad bevat formules die CSV niet kan bewaren.",
  csvFormulaLossDetail:
    "CSV bewaart alleen waarden — formules worden vervangen door hun huidige uitkomst en de opmaak gaat verloren.",
  csvKeepXlsxBtn: "Opslaan als .xlsx",
  csvContinueBtn: "Doorgaan als CSV",
  csvActiveSheetOnlyNotice:
    "CSV-bestanden bevatten één blad — alleen het actieve blad ‘{name}’ wordt geëxporteerd.",
  csvKeepFormatMsg: "Blijven opslaan in CSV-indeling?",
  csvKeepFormatDetail:
    "CSV bewaart alleen de waarden van één blad — formules, opmaak en andere bladen worden niet in het .csv-bestand opgeslagen.",
};
