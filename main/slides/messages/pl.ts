/*
 * Offers the Polish wording of the slides texts in a single object that mirrors the keys of the
 * English table. The mirror is enforced during compilation through a type import, so no English
 * text is loaded from here at run time. Names of file formats, programs and tool arguments remain
 * as they are inside the Polish sentences, because users have to recognise or retype them. Menu
 * steps, by contrast, are translated, as in the path for removing a password, and are useful only
 * as long as they match what a Polish PowerPoint shows.
 */
import type { en } from "./en.ts";

/**
 * Polish inflects nouns, so inserted values stand where they need no ending: {codec} in brackets,
 * {name} in quotes after "Szablon", {reason} after a colon. A name "Lato" gives: Szablon „Lato”
 * nie istnieje. A rewording that moves a placeholder into the sentence proper would often be
 * ungrammatical. The number in schemeMono labels a variant and is not a count, so no plural forms
 * are needed. The closing quote is the typographic ”, distinct from the ASCII one that ends the
 * literal; replacing it with a straight quote would break the string.
 */
export const pl: typeof en = {
  dlgInsertImage: "Wstaw obraz",
  filterImages: "Obrazy",
  dlgInsertVideo: "Wstaw wideo",
  dlgInsertAudio: "Wstaw dźwięk",
  filterVideo: "Wideo",
  filterAudio: "Dźwięk",
  dlgInsert3d: "Wstaw model 3D",
  filter3d: "Modele 3D",
  freezeTitle: "Strona nie odpowiada",
  freezeBody:
    "Strona prezentacji przestała odpowiadać. Możesz poczekać lub wymusić ponowne wczytanie (przywraca bieżącą sesję; przepadną zmiany najwyżej z ostatnich 30 sekund). Dane diagnostyczne zostały zapisane.",
  freezeWait: "Czekaj",
  freezeReload: "Wymuś ponowne wczytanie",
  dlgPickExportDir: "Wybierz folder eksportu",
  btnExport: "Eksportuj",
  dlgExportPdf: "Eksportuj jako PDF",
  untitledDeck: "Prezentacja bez tytułu",
  untitledDraft: "Prezentacja bez tytułu",
  closeUnsavedMsg: "Ta prezentacja ma niezapisane zmiany.",
  mediaUnsupportedTitle: "To wideo może nie odtwarzać się w aplikacji",
  mediaNoAudioBody:
    "Wbudowany odtwarzacz nie obsługuje kodeka dźwięku tego wideo ({codec}), więc w aplikacji nie będzie dźwięku. Plik zostanie osadzony bez zmian i po eksporcie odtworzy się normalnie w programie PowerPoint.",
  mediaAviBody:
    "Wbudowany odtwarzacz nie obsługuje formatu AVI, więc nie można go odtworzyć w aplikacji. Plik zostanie osadzony bez zmian i po eksporcie odtworzy się w programie PowerPoint.",
  legacyPptTitle: "Nie można otworzyć starego formatu .ppt",
  legacyPptBody:
    "To plik binarny programu PowerPoint 97-2003 (.ppt). Obsługiwany jest tylko format .pptx. Otwórz go w PowerPoint/WPS/Keynote, wybierz „Zapisz jako .pptx” i spróbuj ponownie.",
  legacyPptOk: "OK",
  encryptedPptxTitle: "Nie można otworzyć pliku chronionego hasłem",
  encryptedPptxBody:
    "Ten plik to zaszyfrowany dokument Office. Pliki chronione hasłem nie są jeszcze obsługiwane. Otwórz go w programie PowerPoint, usuń hasło (Plik → Informacje → Chroń prezentację), zapisz i spróbuj ponownie.",
  chartSimplifyTitle: "Edycja uprości ten wykres",
  chartSimplifyBody:
    "Ten wykres pochodzi z pliku zewnętrznego. Edycja odbuduje go według modelu tej aplikacji; szczegóły, takie jak formaty liczb, linie trendu, słupki błędów i style punktów, zostaną utracone. Program PowerPoint nie będzie już mógł edytować jego danych.",
  chartSimplifyOk: "Edytuj mimo to",
  labelTextBox: "Pole tekstowe",
  labelShape: "Kształt",
  labelPicture: "Obraz",
  labelGroup: "Grupa",
  labelTable: "Tabela",
  labelChart: "Wykres",
  labelObject: "Obiekt",
  schemeThemeDefault: "Domyślne motywu",
  schemeColorful: "Kolorowe",
  schemeColorful2: "Kolorowe 2",
  schemeMono: "Monochromatyczne {n}",
  errNoDeckAppend:
    'Brak prezentacji, do której można dołączyć strony (brak sesji). Wygeneruj pierwszą stronę z mode:"replace" lub dodaj strony wbudowanymi narzędziami.',
  errAppendFailed: "Nie udało się dołączyć: {reason}",
  errPartialAppend: "Nie udało się dołączyć niektórych stron: {reason}",
  errMergeFailed:
    "Nie udało się scalić slajdu (jednostronicowy plik pptx nie ma prawidłowego slajdu)",
  errNoDeckReplace:
    "Żadna prezentacja nie jest otwarta (brak sesji); nie można utworzyć strony od nowa.",
  errNoDeckInsert: "Żadna prezentacja nie jest otwarta (brak sesji); nie można wstawić strony.",
  errIndexRange: "atIndex poza zakresem (0-{max})",
  errReplaceNeedsOne: "Tryb replace_at wymaga dokładnie jednej strony HTML",
  errInsertNeedsOne: "Tryb insert_at wymaga dokładnie jednej strony HTML",
  errReplaceFailed: "Nie udało się zastąpić strony (błąd przenoszenia lub usuwania starej)",
  errInsertFailed: "Nie udało się wstawić strony (błąd przenoszenia nowej)",
  errUnknown: "nieznany błąd",
  errTplNameInvalid: "Nieprawidłowa nazwa szablonu",
  errTplMissing: "Szablon „{name}” nie istnieje",
  errTplNoSkill: "Szablon „{name}” nie ma prawidłowego Style Skill",
};
