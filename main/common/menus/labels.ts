/**
 * Answers with a full set of menu labels for a language. English underlies each answer, and four
 * of its labels are replaced where the table below has the language. The shape of this object is
 * also the type of what is given back, so a key added here reaches `MenuLabels` at once.
 */
const english = {
  cut: "Cut",
  copy: "Copy",
  paste: "Paste",
  selectAll: "Select All",
  window: "Window",
  minimize: "Minimize",
  closeWindow: "Close Window",
  edit: "Edit",
  undo: "Undo",
  redo: "Redo",
  delete: "Delete",
  view: "View",
  reload: "Reload",
  forceReload: "Force Reload",
  toggleDevTools: "Developer Tools",
  actualSize: "Actual Size",
  zoomIn: "Zoom In",
  zoomOut: "Zoom Out",
  fullscreen: "Full Screen",
};

export type MenuLabels = Readonly<typeof english>;

/** `window`, `minimize`, `closeWindow`, `toggleDevTools`. No menu shows the other labels: they stay English. */
const shownLabels: Readonly<Record<string, readonly [string, string, string, string]>> = {
  zh: ["窗口", "最小化", "关闭窗口", "开发者工具"],
  ja: ["ウィンドウ", "最小化", "ウィンドウを閉じる", "開発者ツール"],
  ko: ["창", "최소화", "창 닫기", "개발자 도구"],
  fr: ["Fenêtre", "Réduire", "Fermer la fenêtre", "Outils de développement"],
  de: ["Fenster", "Minimieren", "Fenster schließen", "Entwicklertools"],
  es: ["Ventana", "Minimizar", "Cerrar ventana", "Herramientas de desarrollo"],
  th: ["หน้าต่าง", "ย่อเล็กสุด", "ปิดหน้าต่าง", "เครื่องมือนักพัฒนา"],
  id: ["Jendela", "Minimalkan", "Tutup Jendela", "Alat Pengembang"],
  ru: ["Окно", "Свернуть", "Закрыть окно", "Инструменты разработчика"],
  ar: ["نافذة", "تصغير", "إغلاق النافذة", "أدوات المطور"],
  pt: ["Janela", "Minimizar", "Fechar Janela", "Ferramentas do Desenvolvedor"],
  it: ["Finestra", "Riduci a icona", "Chiudi finestra", "Strumenti di sviluppo"],
  pl: ["Okno", "Minimalizuj", "Zamknij okno", "Narzędzia deweloperskie"],
  nl: ["Venster", "Minimaliseren", "Venster sluiten", "Ontwikkelaarstools"],
  ms: ["Tetingkap", "Minimumkan", "Tutup Tetingkap", "Alat Pembangun"],
  he: ["חלון", "מזער", "סגור חלון", "כלי מפתחים"],
  hi: ["विंडो", "छोटा करें", "विंडो बंद करें", "डेवलपर टूल"],
  "zh-TW": ["視窗", "最小化", "關閉視窗", "開發人員工具"],
};

/** The labels of the menus that all document modules share; English for a language without its own. */
export function menuLabels(language: string): MenuLabels {
  // The code must match whole: "pt" has labels, while "pt-BR" gets English. `hasOwn` keeps a name
  // such as "constructor" from finding what every object inherits.
  const shown = Object.hasOwn(shownLabels, language) ? shownLabels[language] : undefined;
  if (!shown) return english;
  // Only the position in a row says which label is which. All four are strings, so the compiler
  // does not notice two that have changed places.
  const [window, minimize, closeWindow, toggleDevTools] = shown;
  // English is spread first so that the four override it.
  return { ...english, window, minimize, closeWindow, toggleDevTools };
}
