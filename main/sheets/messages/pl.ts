import type { en } from "./en.ts";

export const pl: typeof en = {
  filterSpreadsheets: "Arkusze kalkulacyjne",
  filterXlsx: "Skoroszyty programu Excel",
  filterXlsm: "Skoroszyty programu Excel z obsługą makr",
  errNotLoggedIn:
    "Nie zalogowano do Dunmo: kliknij poniżej „Zaloguj się do Dunmo”, zaloguj się i spróbuj ponownie",
  errNoApiKey: "Nie skonfigurowano klucza API dla {provider}",
  errNoModel: "Nie skonfigurowano nazwy modelu",
  errImgAbsPath: "Ścieżka obrazu musi być bezwzględna.",
  errImgNotFound: "Nie znaleziono pliku obrazu: {path}",
  errImgTooLarge20: "Obraz przekracza 20 MB i nie można go wstawić.",
  errImgBadType: "Plik nie jest obrazem PNG/JPEG/GIF.",
  errDiskChanged: "Skoroszyt został zmieniony na dysku po otwarciu — użyj polecenia Zapisz jako.",
  autosaveFoundBody:
    "Z ostatniej sesji pozostały niezapisane zmiany. Przywrócić wersję zapisaną automatycznie? Zapisanie po przywróceniu zastąpi oryginalny plik.",
  menuFile: "Plik",
  menuOpenWorkbook: "Otwórz skoroszyt…",
  menuSaveAs: "Zapisz jako…",
  menuExportPdf: "Eksportuj do PDF…",
  menuClose: "Zamknij",
  menuQuit: "Zakończ",
  menuEdit: "Edycja",
  menuUndo: "Cofnij",
  menuRedo: "Ponów",
  closeUnsavedMsg: "Niezapisane zmiany: {count}",
  closeUnsavedDetail: "Jeśli zamkniesz bez zapisywania, zmiany zostaną utracone.",
  csvSaveAsNotice:
    "Pliki CSV nie zachowują formatowania — zapis jako .xlsx zachowa wszystkie zmiany.",
  menuExportCsv: "Eksportuj do CSV…",
  filterCsv: "CSV (rozdzielany przecinkami)",
  csvFormulaLossMsg: "Ten arkusz zawiera formuły, których format CSV nie zachowa.",
  csvFormulaLossDetail:
    "CSV zachowuje tylko wartości — formuły są zastępowane bieżącymi wynikami, a formatowanie zostaje utracone.",
  csvKeepXlsxBtn: "Zapisz jako .xlsx",
  csvContinueBtn: "Kontynuuj jako CSV",
  csvActiveSheetOnlyNotice:
    "Plik CSV mieści jeden arkusz — zostanie wyeksportowany tylko aktywny arkusz „{name}”.",
  csvKeepFormatMsg: "Nadal zapisywać w formacie CSV?",
  csvKeepFormatDetail:
    "CSV zachowuje tylko wartości jednego arkusza — formuły, formatowanie i pozostałe arkusze nie są zapisywane w pliku .csv.",
};
