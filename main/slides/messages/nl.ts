/*
 * Holds the Dutch texts for everything the slides host says in words: captions, default names,
 * warnings before a lossy edit and reasons for a failed operation. It is a passive table whose
 * keys are fixed by the English one, imported purely as a type. Several texts make a promise or
 * give a warning, for instance that a reload loses at most the last 30 seconds of changes, or that
 * PowerPoint can no longer edit the data of a chart once it has been rebuilt. Such statements must
 * be kept in step with the program by hand.
 */
import type { en } from "./en.ts";

/**
 * The plural "pagina’s" needs its typographic apostrophe: in errNoDeckAppend, which is
 * single-quoted because of mode:"replace", a straight one would close the string in the middle of
 * the word. The compiler checks that the keys match English but not what the values contain, so a
 * lost {reason} would compile and simply drop the cause from the message. Filled with errUnknown,
 * errPartialAppend ends in "toegevoegd: onbekende fout", which is why that text starts in lower
 * case and has no full stop. The form of address is the polite "u".
 */
export const nl: typeof en = {
  dlgInsertImage: "Afbeelding invoegen",
  filterImages: "Afbeeldingen",
  dlgInsertVideo: "Video invoegen",
  dlgInsertAudio: "Audio invoegen",
  filterVideo: "Video",
  filterAudio: "Audio",
  dlgInsert3d: "3D-model invoegen",
  filter3d: "3D-modellen",
  freezeTitle: "Pagina reageert niet",
  freezeBody:
    "De presentatiepagina reageert niet meer. U kunt wachten of opnieuw laden afdwingen (herstelt de huidige sessie; hooguit de wijzigingen van de laatste 30 seconden gaan verloren). Er zijn diagnosegegevens vastgelegd.",
  freezeWait: "Wachten",
  freezeReload: "Geforceerd herladen",
  dlgPickExportDir: "Exportmap kiezen",
  btnExport: "Exporteren",
  dlgExportPdf: "Exporteren als PDF",
  untitledDeck: "Naamloze presentatie",
  untitledDraft: "Naamloze presentatie",
  closeUnsavedMsg: "Deze presentatie bevat niet-opgeslagen wijzigingen.",
  mediaUnsupportedTitle: "Deze video wordt mogelijk niet afgespeeld in de app",
  mediaNoAudioBody:
    "De audiocodec van de video ({codec}) wordt niet ondersteund door de ingebouwde speler, dus in de app is er geen geluid. Het bestand wordt ongewijzigd ingesloten en speelt na het exporteren normaal af in PowerPoint.",
  mediaAviBody:
    "De AVI-indeling wordt niet ondersteund door de ingebouwde speler en kan niet in de app worden afgespeeld. Het bestand wordt ongewijzigd ingesloten en speelt na het exporteren wel af in PowerPoint.",
  legacyPptTitle: "Kan oude .ppt niet openen",
  legacyPptBody:
    'Dit is een binair bestand van PowerPoint 97-2003 (.ppt). Alleen .pptx wordt ondersteund. Open het in PowerPoint/WPS/Keynote, kies "Opslaan als .pptx" en probeer het opnieuw.',
  legacyPptOk: "OK",
  encryptedPptxTitle: "Kan een met wachtwoord beveiligd bestand niet openen",
  encryptedPptxBody:
    "Dit bestand is een versleuteld Office-document. Bestanden met een wachtwoord worden nog niet ondersteund. Open het in PowerPoint, verwijder het wachtwoord (Bestand → Info → Presentatie beveiligen), sla het op en probeer het opnieuw.",
  chartSimplifyTitle: "Bewerken vereenvoudigt deze grafiek",
  chartSimplifyBody:
    "Deze grafiek komt uit een extern bestand. Bij bewerken wordt ze opnieuw opgebouwd met het model van deze app; details zoals getalnotaties, trendlijnen, foutbalken en stijlen per punt gaan verloren. PowerPoint kan de gegevens daarna niet meer bewerken.",
  chartSimplifyOk: "Toch bewerken",
  labelTextBox: "Tekstvak",
  labelShape: "Vorm",
  labelPicture: "Afbeelding",
  labelGroup: "Groep",
  labelTable: "Tabel",
  labelChart: "Grafiek",
  labelObject: "Object",
  schemeThemeDefault: "Themastandaard",
  schemeColorful: "Kleurrijk",
  schemeColorful2: "Kleurrijk 2",
  schemeMono: "Monochroom {n}",
  errNoDeckAppend:
    'Geen presentatie om aan toe te voegen (sessie ontbreekt). Genereer de eerste pagina met mode:"replace" of voeg pagina’s toe met de ingebouwde hulpmiddelen.',
  errAppendFailed: "Toevoegen mislukt: {reason}",
  errPartialAppend: "Sommige pagina’s zijn niet toegevoegd: {reason}",
  errMergeFailed: "Dia samenvoegen mislukt (de pptx van één pagina heeft geen geldige dia)",
  errNoDeckReplace:
    "Er is geen presentatie geopend (sessie ontbreekt); de pagina kan niet opnieuw worden gemaakt.",
  errNoDeckInsert:
    "Er is geen presentatie geopend (sessie ontbreekt); de pagina kan niet worden ingevoegd.",
  errIndexRange: "atIndex buiten bereik (0-{max})",
  errReplaceNeedsOne: "De modus replace_at vereist precies één HTML-pagina",
  errInsertNeedsOne: "De modus insert_at vereist precies één HTML-pagina",
  errReplaceFailed:
    "Pagina vervangen mislukt (fout bij verplaatsen/verwijderen van de oude pagina)",
  errInsertFailed: "Pagina invoegen mislukt (fout bij verplaatsen van de nieuwe pagina)",
  errUnknown: "onbekende fout",
  errTplNameInvalid: "Ongeldige sjabloonnaam",
  errTplMissing: 'Sjabloon "{name}" bestaat niet',
  errTplNoSkill: 'Sjabloon "{name}" heeft geen geldige Style Skill',
};
