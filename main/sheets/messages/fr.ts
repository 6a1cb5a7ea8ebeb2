/*
 * Holds the French texts of the sheets module, which index.ts registers under "fr" and sheetsText
 * reads by key. The type of the English table, the one thing imported, decides which keys there
 * must be.
 */
import type { en } from "./en.ts";

/**
 * The compiler checks the keys but not the slots, so {provider}, {path}, {count} and {name} must
 * survive any rewording. Strings stand in double quotes because the texts are full of apostrophes.
 * French spacing puts a space before a colon or question mark and inside « », and new texts should
 * follow it. Both noun and participle carry "(s)" in closeUnsavedMsg, as one form serves all
 * counts. errDiskChanged repeats the name of menuSaveAs, so they change together.
 */
export const fr: typeof en = {
  filterSpreadsheets: "Feuilles de calcul",
  filterXlsx: "Classeurs Excel",
  filterXlsm: "Classeurs Excel prenant en charge les macros",
  errNotLoggedIn:
    "Non connecté à Dunmo : cliquez sur « Se connecter à Dunmo » ci-dessous, connectez-vous, puis réessayez",
  errNoApiKey: "Aucune clé API configurée pour {provider}",
  errNoModel: "Aucun nom de modèle configuré",
  errImgAbsPath: "Le chemin de l'image doit être absolu.",
  errImgNotFound: "Fichier image introuvable : {path}",
  errImgTooLarge20: "L'image dépasse 20 Mo et ne peut pas être insérée.",
  errImgBadType: "Ce fichier n'est pas une image PNG/JPEG/GIF.",
  errDiskChanged:
    "Le classeur a été modifié sur le disque après son ouverture — utilisez Enregistrer sous.",
  autosaveFoundBody:
    "Votre dernière session contient des modifications non enregistrées. Restaurer la version enregistrée automatiquement ? Enregistrer après une restauration écrase le fichier d'origine.",
  menuFile: "Fichier",
  menuOpenWorkbook: "Ouvrir un classeur…",
  menuSaveAs: "Enregistrer sous…",
  menuExportPdf: "Exporter en PDF…",
  menuClose: "Fermer",
  menuQuit: "Quitter",
  menuEdit: "Édition",
  menuUndo: "Annuler",
  menuRedo: "Rétablir",
  closeUnsavedMsg: "{count} modification(s) non enregistrée(s)",
  closeUnsavedDetail: "Vos modifications seront perdues si vous fermez sans enregistrer.",
  csvSaveAsNotice:
    "Les fichiers CSV ne conservent pas la mise en forme — enregistrer en .xlsx conserve toutes vos modifications.",
  menuExportCsv: "Exporter en CSV…",
  filterCsv: "CSV (séparateur : virgule)",
  csvFormulaLossMsg: "Cette feuille contient des formules que le format CSV ne peut pas conserver.",
  csvFormulaLossDetail:
    "Le format CSV ne conserve que les valeurs — les formules sont remplacées par leurs résultats actuels et la mise en forme est perdue.",
  csvKeepXlsxBtn: "Enregistrer en .xlsx",
  csvContinueBtn: "Continuer en CSV",
  csvActiveSheetOnlyNotice:
    "Un fichier CSV ne contient qu'une feuille — seule la feuille active « {name} » sera exportée.",
  csvKeepFormatMsg: "Continuer à enregistrer au format CSV ?",
  csvKeepFormatDetail:
    "Le format CSV ne conserve que les valeurs d'une seule feuille — les formules, la mise en forme et les autres feuilles ne sont pas enregistrées dans le fichier .csv.",
};
