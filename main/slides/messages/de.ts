/*
 * Supplies the German wording for the slides part of the app: file dialogs, the notice about a
 * frozen page, warnings about media and old or encrypted files, object labels, colour scheme names
 * and the errors of adding pages. It is one flat table of strings, with nothing to run beyond
 * building the object. English is imported for its type alone, so the import vanishes at run time
 * and loading German does not pull in the English table. Some entries are finished sentences,
 * others are templates whose names in braces have to be filled with values before a user sees
 * them.
 */
import type { en } from "./en.ts";

/**
 * The annotation makes a missing key or an extra one a compile error, but it sees the values only
 * as strings: {codec} mistyped as {codecs} would still compile. Names in braces and words such as
 * replace_at, insert_at and atIndex therefore stay untranslated by care, not by type. With max 5,
 * errIndexRange reads "atIndex außerhalb des Bereichs (0-5)"; the lower bound 0 is part of the
 * text. The quotes „ and “ are not ASCII quotes, so they can stand inside a double-quoted string,
 * while mode:"replace" needs the single-quoted one. Users are addressed as "Sie" throughout.
 */
export const de: typeof en = {
  dlgInsertImage: "Bild einfügen",
  filterImages: "Bilder",
  dlgInsertVideo: "Video einfügen",
  dlgInsertAudio: "Audio einfügen",
  filterVideo: "Video",
  filterAudio: "Audio",
  dlgInsert3d: "3D-Modell einfügen",
  filter3d: "3D-Modelle",
  freezeTitle: "Seite reagiert nicht",
  freezeBody:
    "Die Präsentationsseite reagiert nicht mehr. Sie können weiter warten oder das Neuladen erzwingen (stellt die aktuelle Sitzung wieder her; höchstens die Änderungen der letzten 30 Sekunden gehen verloren). Diagnosedaten wurden aufgezeichnet.",
  freezeWait: "Warten",
  freezeReload: "Neuladen erzwingen",
  dlgPickExportDir: "Exportordner wählen",
  btnExport: "Exportieren",
  dlgExportPdf: "Als PDF exportieren",
  untitledDeck: "Unbenannte Präsentation",
  untitledDraft: "Unbenannte Präsentation",
  closeUnsavedMsg: "Diese Präsentation enthält ungespeicherte Änderungen.",
  mediaUnsupportedTitle: "Dieses Video wird in der App möglicherweise nicht abgespielt",
  mediaNoAudioBody:
    "Der Audiocodec des Videos ({codec}) wird vom integrierten Player nicht unterstützt, daher bleibt es in der App stumm. Die Datei wird unverändert eingebettet und läuft nach dem Export in PowerPoint normal.",
  mediaAviBody:
    "Das AVI-Format wird vom integrierten Player nicht unterstützt und kann in der App nicht abgespielt werden. Die Datei wird unverändert eingebettet und läuft nach dem Export in PowerPoint.",
  legacyPptTitle: "Altes .ppt-Format kann nicht geöffnet werden",
  legacyPptBody:
    "Dies ist eine Binärdatei von PowerPoint 97-2003 (.ppt). Nur .pptx wird unterstützt. Öffnen Sie sie in PowerPoint/WPS/Keynote, wählen Sie „Speichern unter .pptx“ und versuchen Sie es erneut.",
  legacyPptOk: "OK",
  encryptedPptxTitle: "Kennwortgeschützte Datei kann nicht geöffnet werden",
  encryptedPptxBody:
    "Diese Datei ist ein verschlüsseltes Office-Dokument. Kennwortgeschützte Dateien werden noch nicht unterstützt. Öffnen Sie sie in PowerPoint, entfernen Sie das Kennwort (Datei → Informationen → Präsentation schützen), speichern Sie und versuchen Sie es erneut.",
  chartSimplifyTitle: "Das Bearbeiten vereinfacht dieses Diagramm",
  chartSimplifyBody:
    "Dieses Diagramm stammt aus einer externen Datei. Beim Bearbeiten wird es mit dem Modell dieser App neu aufgebaut; Feinheiten wie Zahlenformate, Trendlinien, Fehlerindikatoren und Stile einzelner Punkte gehen verloren. PowerPoint kann seine Daten danach nicht mehr bearbeiten.",
  chartSimplifyOk: "Trotzdem bearbeiten",
  labelTextBox: "Textfeld",
  labelShape: "Form",
  labelPicture: "Bild",
  labelGroup: "Gruppe",
  labelTable: "Tabelle",
  labelChart: "Diagramm",
  labelObject: "Objekt",
  schemeThemeDefault: "Designstandard",
  schemeColorful: "Farbig",
  schemeColorful2: "Farbig 2",
  schemeMono: "Einfarbig {n}",
  errNoDeckAppend:
    'Keine Präsentation zum Anfügen (Sitzung fehlt). Erzeugen Sie die erste Seite mit mode:"replace" oder fügen Sie Seiten mit den eigenen Werkzeugen hinzu.',
  errAppendFailed: "Anfügen fehlgeschlagen: {reason}",
  errPartialAppend: "Einige Seiten konnten nicht angefügt werden: {reason}",
  errMergeFailed:
    "Folie konnte nicht übernommen werden (die einseitige pptx-Quelle hat keine gültige Folie)",
  errNoDeckReplace:
    "Keine Präsentation geöffnet (Sitzung fehlt); die Seite kann nicht neu erstellt werden.",
  errNoDeckInsert:
    "Keine Präsentation geöffnet (Sitzung fehlt); die Seite kann nicht eingefügt werden.",
  errIndexRange: "atIndex außerhalb des Bereichs (0-{max})",
  errReplaceNeedsOne: "Der Modus replace_at braucht genau eine HTML-Seite",
  errInsertNeedsOne: "Der Modus insert_at braucht genau eine HTML-Seite",
  errReplaceFailed:
    "Ersetzen der Seite fehlgeschlagen (Fehler beim Verschieben/Löschen der alten Seite)",
  errInsertFailed: "Einfügen der Seite fehlgeschlagen (Fehler beim Verschieben der neuen Seite)",
  errUnknown: "unbekannter Fehler",
  errTplNameInvalid: "Ungültiger Vorlagenname",
  errTplMissing: "Die Vorlage „{name}“ existiert nicht",
  errTplNoSkill: "Die Vorlage „{name}“ hat keinen gültigen Style Skill",
};
