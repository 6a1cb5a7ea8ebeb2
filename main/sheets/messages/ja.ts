/*
 * Holds the Japanese texts of the sheets module, registered under "ja" in index.ts and read by key
 * through sheetsText.
 */
import type { en } from "./en.ts";

/**
 * Keys are checked against the English table, but the slots {provider}, {path}, {count} and {name}
 * are not, and must stay in half-width braces. The counter 件 after {count} suits any number.
 * Labels are quoted in 「」, and the one in errDiskChanged has to match menuSaveAs.
 */
export const ja: typeof en = {
  filterSpreadsheets: "スプレッドシート",
  filterXlsx: "Excel ブック",
  filterXlsm: "Excel マクロ有効ブック",
  errNotLoggedIn:
    "Dunmo にサインインしていません。下の「Dunmo にサインイン」をクリックしてサインインし、もう一度お試しください",
  errNoApiKey: "{provider} の API キーが設定されていません",
  errNoModel: "モデル名が設定されていません",
  errImgAbsPath: "画像のパスは絶対パスで指定してください。",
  errImgNotFound: "画像ファイルが見つかりません: {path}",
  errImgTooLarge20: "画像が 20MB を超えているため挿入できません。",
  errImgBadType: "このファイルは PNG/JPEG/GIF 画像ではありません。",
  errDiskChanged:
    "ブックを開いた後にディスク上で変更されました。「名前を付けて保存」を使用してください。",
  autosaveFoundBody:
    "前回のセッションに未保存の変更があります。自動保存されたバージョンを復元しますか？復元後に保存すると元のファイルが上書きされます。",
  menuFile: "ファイル",
  menuOpenWorkbook: "ブックを開く…",
  menuSaveAs: "名前を付けて保存…",
  menuExportPdf: "PDF をエクスポート…",
  menuClose: "閉じる",
  menuQuit: "終了",
  menuEdit: "編集",
  menuUndo: "元に戻す",
  menuRedo: "やり直す",
  closeUnsavedMsg: "未保存の変更が {count} 件あります",
  closeUnsavedDetail: "保存せずに閉じると変更内容は失われます。",
  csvSaveAsNotice:
    "CSV ファイルは書式を保持できません。.xlsx で保存するとすべての変更が保持されます。",
  menuExportCsv: "CSV をエクスポート…",
  filterCsv: "CSV (コンマ区切り)",
  csvFormulaLossMsg: "このシートには CSV で保持できない数式が含まれています。",
  csvFormulaLossDetail:
    "CSV は値のみを保持します。数式は現在の結果に置き換えられ、書式は失われます。",
  csvKeepXlsxBtn: ".xlsx で保存",
  csvContinueBtn: "CSV のまま続行",
  csvActiveSheetOnlyNotice:
    "CSV ファイルに保存できるシートは 1 つだけです。アクティブなシート「{name}」のみがエクスポートされます。",
  csvKeepFormatMsg: "CSV 形式のまま保存しますか？",
  csvKeepFormatDetail:
    "CSV は 1 つのシートの値のみを保持します。数式、書式、その他のシートは .csv ファイルに保存されません。",
};
