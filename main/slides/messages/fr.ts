/*
 * Provides the French strings for the slides host, keyed by the same names as the English table.
 * Nothing here chooses a language or fills in a value; the object only has to offer a text under
 * each key that the English type lists. Short entries serve as captions and labels, while the
 * longer ones tell the user what happened, what will be lost and what to do next. Because those
 * longer ones describe behaviour, such as embedding a media file unchanged, they have to be
 * revised when that behaviour changes, and the compiler gives no hint of it.
 */
import type { en } from "./en.ts";

/**
 * Apostrophes are the typographic ’ and quotations use « », so neither can end a string literal
 * early; errNoDeckAppend is single-quoted because mode:"replace" contains straight double quotes.
 * French puts a space before a colon or semicolon, as in "Échec de l’ajout : {reason}", but
 * mode:"replace" takes none, being an argument to copy literally. The two media bodies differ in
 * substance: with an unsupported audio codec the video plays without sound, whereas an AVI file
 * cannot be played in the app at all. Swapping them would mislead the user. The form of address is
 * "vous".
 */
export const fr: typeof en = {
  dlgInsertImage: "Insérer une image",
  filterImages: "Images",
  dlgInsertVideo: "Insérer une vidéo",
  dlgInsertAudio: "Insérer un son",
  filterVideo: "Vidéo",
  filterAudio: "Audio",
  dlgInsert3d: "Insérer un modèle 3D",
  filter3d: "Modèles 3D",
  freezeTitle: "La page ne répond pas",
  freezeBody:
    "La page de la présentation ne répond plus. Vous pouvez attendre ou forcer le rechargement (restauration depuis la session en cours ; au plus les 30 dernières secondes de modifications sont perdues). Un diagnostic a été enregistré.",
  freezeWait: "Attendre",
  freezeReload: "Forcer le rechargement",
  dlgPickExportDir: "Choisir le dossier d’exportation",
  btnExport: "Exporter",
  dlgExportPdf: "Exporter au format PDF",
  untitledDeck: "Présentation sans titre",
  untitledDraft: "Présentation sans titre",
  closeUnsavedMsg: "Cette présentation contient des modifications non enregistrées.",
  mediaUnsupportedTitle: "Cette vidéo risque de ne pas être lue dans l’application",
  mediaNoAudioBody:
    "Le codec audio de la vidéo ({codec}) n’est pas pris en charge par le lecteur intégré : la lecture dans l’application sera muette. Le fichier est incorporé tel quel et se lit normalement dans PowerPoint après l’exportation.",
  mediaAviBody:
    "Le format AVI n’est pas pris en charge par le lecteur intégré et ne peut pas être lu dans l’application. Le fichier est incorporé tel quel et se lit dans PowerPoint après l’exportation.",
  legacyPptTitle: "Impossible d’ouvrir l’ancien format .ppt",
  legacyPptBody:
    "Ce fichier est au format binaire PowerPoint 97-2003 (.ppt). Seul .pptx est pris en charge. Ouvrez-le dans PowerPoint/WPS/Keynote, choisissez « Enregistrer sous .pptx », puis réessayez.",
  legacyPptOk: "OK",
  encryptedPptxTitle: "Impossible d’ouvrir un fichier protégé par mot de passe",
  encryptedPptxBody:
    "Ce fichier est un document Office chiffré. Les fichiers protégés par mot de passe ne sont pas encore pris en charge. Ouvrez-le dans PowerPoint, supprimez le mot de passe (Fichier → Informations → Protéger la présentation), enregistrez, puis réessayez.",
  chartSimplifyTitle: "La modification simplifiera ce graphique",
  chartSimplifyBody:
    "Ce graphique provient d’un fichier externe. Sa modification le reconstruit selon le modèle de cette application ; les formats de nombre, courbes de tendance, barres d’erreur, styles par point et autres détails seront perdus. PowerPoint ne pourra alors plus modifier ses données.",
  chartSimplifyOk: "Modifier quand même",
  labelTextBox: "Zone de texte",
  labelShape: "Forme",
  labelPicture: "Image",
  labelGroup: "Groupe",
  labelTable: "Tableau",
  labelChart: "Graphique",
  labelObject: "Objet",
  schemeThemeDefault: "Par défaut du thème",
  schemeColorful: "En couleurs",
  schemeColorful2: "En couleurs 2",
  schemeMono: "Monochrome {n}",
  errNoDeckAppend:
    'Aucune présentation à compléter (session absente). Générez la première page avec mode:"replace" ou ajoutez des pages avec les outils intégrés.',
  errAppendFailed: "Échec de l’ajout : {reason}",
  errPartialAppend: "Certaines pages n’ont pas pu être ajoutées : {reason}",
  errMergeFailed:
    "Échec de la fusion de la diapositive (le pptx source d’une page n’a aucune diapositive valide)",
  errNoDeckReplace:
    "Aucune présentation ouverte (session absente) ; impossible de refaire la page.",
  errNoDeckInsert: "Aucune présentation ouverte (session absente) ; impossible d’insérer la page.",
  errIndexRange: "atIndex hors limites (0-{max})",
  errReplaceNeedsOne: "Le mode replace_at exige exactement une page HTML",
  errInsertNeedsOne: "Le mode insert_at exige exactement une page HTML",
  errReplaceFailed:
    "Échec du remplacement de la page (erreur au déplacement ou à la suppression de l’ancienne)",
  errInsertFailed: "Échec de l’insertion de la page (erreur au déplacement de la nouvelle)",
  errUnknown: "erreur inconnue",
  errTplNameInvalid: "Nom de modèle non valide",
  errTplMissing: "Le modèle « {name} » n’existe pas",
  errTplNoSkill: "Le modèle « {name} » n’a pas de Style Skill valide",
};
