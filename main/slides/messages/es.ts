/*
 * Holds the Spanish texts that the slides host can show, from dialog titles and button captions to
 * explanations of why a file cannot be opened or a page cannot be added. The table carries data
 * only, and its shape is borrowed from the English one through a type import that leaves no trace
 * at run time. Related keys are meant to be read together: a title, a body and a button caption
 * share a prefix, as with freeze, legacyPpt and chartSimplify. A change to one of them should keep
 * the others fitting, since the body explains what the button will do.
 */
import type { en } from "./en.ts";

/**
 * A key added to the English table breaks compilation here until it gets a Spanish text, so
 * nothing can be left out silently. The 30 seconds in freezeBody are written out, not a
 * placeholder: if the span of work that can be lost changes, this sentence has to be edited by
 * hand. errUnknown begins in lower case so that it can follow a colon; given as the reason of
 * errAppendFailed it yields "Error al añadir: error desconocido". The wording speaks to the user
 * as "tú" ("Puedes", "Ábrelo"), and a new text should keep to that form.
 */
export const es: typeof en = {
  dlgInsertImage: "Insertar imagen",
  filterImages: "Imágenes",
  dlgInsertVideo: "Insertar vídeo",
  dlgInsertAudio: "Insertar audio",
  filterVideo: "Vídeo",
  filterAudio: "Audio",
  dlgInsert3d: "Insertar modelo 3D",
  filter3d: "Modelos 3D",
  freezeTitle: "La página no responde",
  freezeBody:
    "La página de la presentación ha dejado de responder. Puedes seguir esperando o forzar la recarga (se restaura la sesión actual; como máximo se pierden los cambios de los últimos 30 segundos). Se ha registrado un diagnóstico.",
  freezeWait: "Esperar",
  freezeReload: "Forzar recarga",
  dlgPickExportDir: "Elegir carpeta de exportación",
  btnExport: "Exportar",
  dlgExportPdf: "Exportar como PDF",
  untitledDeck: "Presentación sin título",
  untitledDraft: "Presentación sin título",
  closeUnsavedMsg: "Esta presentación tiene cambios sin guardar.",
  mediaUnsupportedTitle: "Es posible que este vídeo no se reproduzca en la aplicación",
  mediaNoAudioBody:
    "El reproductor integrado no admite el códec de audio del vídeo ({codec}), por lo que no tendrá sonido en la aplicación. El archivo se incrusta tal cual y se reproduce con normalidad en PowerPoint tras exportar.",
  mediaAviBody:
    "El reproductor integrado no admite el formato AVI, por lo que no se puede reproducir en la aplicación. El archivo se incrusta tal cual y se reproduce en PowerPoint tras exportar.",
  legacyPptTitle: "No se puede abrir el formato antiguo .ppt",
  legacyPptBody:
    "Es un archivo binario de PowerPoint 97-2003 (.ppt). Solo se admite .pptx. Ábrelo en PowerPoint/WPS/Keynote, elige «Guardar como .pptx» y vuelve a intentarlo.",
  legacyPptOk: "Aceptar",
  encryptedPptxTitle: "No se puede abrir un archivo protegido con contraseña",
  encryptedPptxBody:
    "Este archivo es un documento de Office cifrado. Aún no se admiten archivos protegidos con contraseña. Ábrelo en PowerPoint, quita la contraseña (Archivo → Información → Proteger presentación), guárdalo y vuelve a intentarlo.",
  chartSimplifyTitle: "Al editar se simplificará este gráfico",
  chartSimplifyBody:
    "Este gráfico procede de un archivo externo. Al editarlo se reconstruye con el modelo de esta aplicación; se perderán detalles como formatos de número, líneas de tendencia, barras de error y estilos de cada punto. Después PowerPoint ya no podrá editar sus datos.",
  chartSimplifyOk: "Editar de todos modos",
  labelTextBox: "Cuadro de texto",
  labelShape: "Forma",
  labelPicture: "Imagen",
  labelGroup: "Grupo",
  labelTable: "Tabla",
  labelChart: "Gráfico",
  labelObject: "Objeto",
  schemeThemeDefault: "Predeterminado del tema",
  schemeColorful: "Multicolor",
  schemeColorful2: "Multicolor 2",
  schemeMono: "Monocromático {n}",
  errNoDeckAppend:
    'No hay presentación a la que añadir (falta la sesión). Genera la primera página con mode:"replace" o añade páginas con las herramientas integradas.',
  errAppendFailed: "Error al añadir: {reason}",
  errPartialAppend: "No se pudieron añadir algunas páginas: {reason}",
  errMergeFailed:
    "No se pudo combinar la diapositiva (el pptx de una página no tiene ninguna válida)",
  errNoDeckReplace:
    "No hay ninguna presentación abierta (falta la sesión); no se puede rehacer la página.",
  errNoDeckInsert:
    "No hay ninguna presentación abierta (falta la sesión); no se puede insertar la página.",
  errIndexRange: "atIndex fuera de rango (0-{max})",
  errReplaceNeedsOne: "El modo replace_at requiere exactamente una página HTML",
  errInsertNeedsOne: "El modo insert_at requiere exactamente una página HTML",
  errReplaceFailed: "No se pudo reemplazar la página (error al mover o eliminar la anterior)",
  errInsertFailed: "No se pudo insertar la página (error al mover la nueva)",
  errUnknown: "error desconocido",
  errTplNameInvalid: "Nombre de plantilla no válido",
  errTplMissing: "La plantilla «{name}» no existe",
  errTplNoSkill: "La plantilla «{name}» no tiene un Style Skill válido",
};
